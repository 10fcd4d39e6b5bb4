#pragma once

#include <QString>

class QLocale;

/// What comes with the program: its version, its resources and its texts.
namespace Platform::Bundle
{

/// The build's version, such as "4.5.0".
QString version();
void setVersion(const QString &version); ///< for tests

/// The path of a resource, or an empty text when there is none of that name.
QString resource(const QString &name);

/// The text in the user's language; the English text is the key. Empty gives empty.
QString localized(const QString &english);
/// Takes the texts for the user from the folder's translation files, such as "Gantrix_de.qm". For tests:
/// without it those among the resources serve the machine's user.
void setTranslations(const QString &folder, const QLocale &user);

} // namespace Platform::Bundle
