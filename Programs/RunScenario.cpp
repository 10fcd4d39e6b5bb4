#include "Platform/TemporaryRoot.h"
#include "Simulator/Scenario.h"

#include <QDir>
#include <QFile>

#include <cstdio>

namespace
{

constexpr auto usage = R"(RunScenario [--check] SCENARIO [PROGRAMMING]

Runs the windowless program on a simulated machine and prints all that reaches the desktop
or a device, each with the seconds since the start. The programming is that of the scenario,
or a property list: a programming document or an exported one.

With --check it prints nothing when all that comes out is what the scenario's lines with a >
say, in their order:

device pad 05F3:0405 "Maker" "Pad" 05010907A101 0509190129081500250175019508 8102 C0
page "Two seconds later"
block key Button control=pad:9/1
block later Delay Duration=2
block click "Mouse Button"
wire key>later>click
start
plug pad
set pad 9/1 1
wait 3
> 2.000 button 0 down

)";

struct Line {
    int number;
    QString text;
};

/// Lines that begin with a blank continue the one above.
QList<Line> linesOf(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        throw ScenarioError{file.errorString()};
    QList<Line> lines;
    int number = 0;
    for (const QString &text : QString::fromUtf8(file.readAll()).split('\n')) {
        ++number;
        if (!lines.isEmpty() && text.startsWith(' ') && !lines.last().text.isEmpty() &&
            !lines.last().text.startsWith('#'))
            lines.last().text += text;
        else
            lines.append({number, text});
    }
    return lines;
}

class Runner
{
public:
    Runner(const QString &path, bool isChecked) : path_(path), isChecked_(isChecked) {}

    /// Answers whether all was as it should be.
    bool run(const QString &programming)
    {
        int number = 0;
        try {
            const QList<Line> lines = linesOf(path_);
            if (!programming.isEmpty())
                scenario_.perform("programming \"" + programming + '"');
            QDir::setCurrent(QFileInfo(path_).path());
            for (const Line &line : lines) {
                number = line.number;
                if (line.text.startsWith("> "))
                    expect(line.text.sliced(2));
                else
                    perform(line.text);
            }
            if (!wasStarted_)
                throw ScenarioError{"the program was never started"};
        } catch (const ScenarioError &error) {
            std::fprintf(stderr, "%s:%d: %s\n", qPrintable(path_), number, qPrintable(error.problem));
            return false;
        }
        if (!isChecked_ || output_.isEmpty())
            return true;
        std::fprintf(stderr, "%s: this came out too:\n%s\n", qPrintable(path_),
                     qPrintable(output_.join('\n')));
        return false;
    }

private:
    void perform(const QString &line)
    {
        scenario_.perform(line);
        wasStarted_ = wasStarted_ || scenario_.isRunning();
        const QStringList output = scenario_.takeOutput();
        if (isChecked_)
            output_ += output;
        else
            for (const QString &event : output)
                std::printf("%s\n", qPrintable(event));
    }

    void expect(const QString &event)
    {
        if (!isChecked_)
            return;
        if (output_.isEmpty() || output_.first() != event)
            throw ScenarioError{"expected \"" + event + "\", but this came out:\n" + output_.join('\n')};
        output_.removeFirst();
    }

    const QString path_;
    const bool isChecked_;
    Platform::SimulatedMachine machine_;
    Scenario scenario_{machine_};
    QStringList output_; ///< that no line has named yet
    bool wasStarted_ = false;
};

} // namespace

int main(int argc, char **argv)
{
    QStringList arguments(argv + 1, argv + argc);
    const bool isChecked = arguments.removeAll("--check") > 0;
    const Platform::TemporaryRoot root;
    if (arguments.contains("--help")) {
        const Platform::SimulatedMachine machine; // for the blocks that tell their settings
        std::printf("%s%s", usage, qPrintable(Scenario::help()));
        return 0;
    }
    if (arguments.isEmpty() || arguments.size() > 2) {
        std::fprintf(stderr, "%s", "RunScenario [--check] SCENARIO [PROGRAMMING], or RunScenario --help\n");
        return 2;
    }
    return Runner(arguments[0], isChecked).run(arguments.value(1)) ? 0 : 1;
}
