#pragma once

#include <QStringList>

#include <functional>

namespace Platform
{

/// Runs scripts that begin with "#!", each in a process of its own, with the interpreter that is named there
/// and no shell in between.
class ScriptComponent
{
public:
    struct Script {
        QString source;
        QString path = {}; ///< of the file that it was read from
    };
    struct Outcome {
        int errorNumber = 0; ///< the script's exit code, or -1 when it did not start or crashed
        QString result = {}; ///< the last line that it printed
        QString errorMessage = {};
    };

    virtual ~ScriptComponent() = default;

    /// The program that the first line names, and its one argument if it has one. Nothing for a text in a
    /// language that needs no such line.
    static QStringList interpreterOf(const QString &source);

    /// Returns at once. The outcome comes in a later turn of the main loop.
    virtual void run(const Script &script, std::function<void(const Outcome &)> finished) = 0;
    /// Ends the scripts that still run, as the machine's end does. None of them has an outcome.
    virtual void endAll() = 0;
};

} // namespace Platform
