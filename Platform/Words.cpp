#include "Platform/Words.h"

#include "Platform/Folders.h"

namespace
{

/// A phrase stands before the words in it.
constexpr struct {
    QStringView theirs, ours;
} words[] = {
    {u"returns a non-zero numeric value", u"prints true, or a number other than 0, as its last line"},
    {u"value returned by the script if the value is", u"last line that the script prints if that is"},
    {u"If there are any problems compiling the script", u"If there are any problems running the script"},
    {u"an AppleScript", u"a script"},
    {u"the AppleScript,", u"the script,"},
    {u"the AppleScript from", u"the script from"},
    {u"AppleScript was", u"script was"},
    {u"AppleScript", u"Script"},

    {u"an item in the Finder", u"a file or folder"},
    {u"The Finder building block", u"The File or Folder building block"},
    {u"open the Finder Item", u"open the file or folder"},
    {u"Finder Item", u"File or Folder"},
    {u"Finder item", u"file or folder"},
    {u"the Finder", u"the file manager"},
    {u"Finder", u"File Manager"},

    {u"I/O Kit Registry", u"Device Registry"},
    {u"Launch Agent", u"Autostart Entry"},
    {u"Driver PlugIns", u"Device Rules"},
    {u"No PlugIns", u"No Rules"},

    {u"selected in System Preferences", u"selected in the desktop's settings"},
    {u"When Mac OS X", u"When the system"},
    {u"System Preferences", u"system"},
    {u"Mac OS X", u"System"},
    {u"macOS", u"System"},

    {u"Command-", u"Ctrl+"},
    {u"⌃", u"Ctrl"},
    {u"⇧", u"Shift"},
    {u"⌥", u"Alt"},
    {u"⌘", u"Super"},
    {u"↩", u"Enter"},
    {u"⌤", u"Enter"},
    {u"⇥", u"Tab"},
    {u"⇪", u"Caps"},
};

} // namespace

QString Platform::inOwnWords(QString text)
{
    for (const auto &[theirs, ours] : words)
        if (text.contains(theirs))
            text.replace(theirs.toString(), ours.toString());
    if (constexpr QStringView logs = u"~/Library/Logs/Gantrix"; text.contains(logs))
        text.replace(logs.toString(), Folders::logs().replace(Folders::home() + '/', "~/"));
    return text;
}
