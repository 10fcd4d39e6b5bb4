#include "Editor/Inspector/Panels/RequirementList.h"

#include "Basics/Localizers.h"

RequirementList::RequirementList(const QString &name, const QString &textWhenEmpty,
                                 const std::function<void(const QVariantList &, State)> &require)
    : CellList(name, {{}, {{}, Segments, localized("Must be ON, must be OFF, or is not used"), true}})
{
    setTextWhenEmpty(textWhenEmpty);
    edited = [=, this](const QVariant &key, int, const QVariant &state) {
        require(selectedKeys().contains(key) ? selectedKeys() : QVariantList{key}, State(state.toInt()));
    };
}

CellList::Row RequirementList::row(const QVariant &key, const QString &title, int states,
                                   const QString &place)
{
    return {key,
            {{.value = title, .toolTip = title + place, .suffix = place},
             {.value = states,
              .choices = {{int(On), localized("ON")}, {int(Off), localized("OFF")}, {int(NotUsed), "–"}}}}};
}
