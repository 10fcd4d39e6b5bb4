#include "Platform/ScriptComponent.h"

#include <algorithm>

namespace Platform
{

QStringList ScriptComponent::interpreterOf(const QString &source)
{
    const QString line = source.left(source.indexOf('\n')).mid(2).trimmed();
    if (!source.startsWith("#!") || line.isEmpty())
        return {};
    // As the kernel reads it: all that follows the program is one argument.
    const auto blank = std::ranges::find_if(line, [](QChar character) { return character.isSpace(); });
    const qsizetype length = blank - line.begin();
    if (length == line.size())
        return {line};
    return {line.first(length), line.sliced(length).trimmed()};
}

} // namespace Platform
