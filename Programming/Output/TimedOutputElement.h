#pragma once

#include "Programming/Output/OutputElement.h"

/// Base of the blocks that type, as fast as possible or at a speed that slower programs can follow.
class TimedOutputElement : public OutputElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    TimedOutputElement();

protected:
    bool isTyping() const override { return true; }
    /// The milliseconds that each key or character takes; 0 for as fast as possible.
    double millisecondsPerKey() const;
    struct TypingTexts {
        KnownText on, off, limited, unlimited;
    };
    /// The tool tip's lines on what is typed and how fast.
    QStringList typingLines(const TypingTexts &texts, const QString &onKeys, const QString &offKeys) const;

private:
    static const Setting settings[];
    QVariant keysPerSecond() const { return keysPerSecond_; }
    bool changeKeysPerSecond(const QVariant &value);

    static constexpr double highestSpeed = 30;
    bool limitKeySpeed_ = false;
    double keysPerSecond_ = highestSpeed;
};
