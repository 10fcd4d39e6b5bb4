#pragma once

#include "Editor/Shared/ProgrammingItems.h"

class DeviceType;

/// The file that carries programming or device types from one installation to another.
namespace ExportFile
{

/// The items and all that they depend on. Empty without items.
QVariantMap contentOf(const ProgrammingItems::Items &items, const QString &userDescription);
QVariantMap contentOfDeviceTypes(const std::vector<std::shared_ptr<DeviceType>> &types,
                                 const QString &userDescription);

/// The name to propose for a file about something with that title. Titles come from other people's files too,
/// so it names no folder.
QString fileNameFor(const QString &title);

/// Where dialogs for such files open: the folder that was used last, at first the user's documents.
QString usualFolder();
void rememberFolderOf(const QString &path);

/// What a file holds, not yet part of the user's programming.
struct Import {
    /// Its one child is a disabled group with the file's items. All identifiers are new.
    std::shared_ptr<RootGroup> rootGroup;
    bool isPartlyRead = false; ///< the file has more, such as blocks of a later version
    QString programmingDescription;

    std::vector<std::shared_ptr<DeviceType>> deviceTypes;
    QString deviceTypeName;
    QString deviceTypeDescription;

    bool hasProgramming() const;
};

/// Nothing when it is no such file. What can't be used in one is left out.
std::optional<Import> read(const QString &path);
/// The same in two steps, of which the first may be done on any thread.
QVariant propertyListIn(const QString &path);
std::optional<Import> read(const QString &path, const QVariant &propertyList);
/// Merges its device types into the user's, for good. To be called while its programming is still in it.
void importDeviceTypes(const Import &import);

} // namespace ExportFile
