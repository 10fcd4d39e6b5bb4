#include "Platform/Linux/KdeLayout.h"

#include <QSettings>
#include <QStandardPaths>

namespace Platform
{

void KdeLayout::read(const QVariant &answer)
{
    if (!answer.isValid()) {
        index_ = 0;
        return tell({});
    }
    if (answer.typeId() != QMetaType::QVariantList) {
        index_ = answer.toInt();
        return;
    }
    const QStringList layout = answer.toList().value(index_).toStringList();
    if (!layout.isEmpty())
        tell(namesOf(layout));
}

/// The service tells a layout's short name and, in the user's language, its long one. The variant stands in
/// the user's settings, if those are KDE's.
XkbNames KdeLayout::namesOf(const QStringList &layout) const
{
    QSettings settings(QStandardPaths::locate(QStandardPaths::GenericConfigLocation, "kxkbrc"),
                       QSettings::IniFormat);
    settings.beginGroup("Layout");
    const auto setting = [&](const char *key) { return settings.value(key).toStringList(); };
    XkbNames names{layout.first().toUtf8(), {}, setting("Options").join(',').toUtf8()};
    if (setting("LayoutList").value(index_) == layout.first())
        names.variant = setting("VariantList").value(index_).toUtf8();
    else if (const auto known = XkbNames::ofDescription(layout.last()))
        names.variant = known->variant;
    return names;
}

} // namespace Platform
