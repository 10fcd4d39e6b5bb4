#pragma once

#include <QString>

#include <algorithm>
#include <memory>
#include <optional>
#include <vector>

namespace Platform
{

/// A keyboard or mouse that the kernel makes for us. It goes when the program does, and with it all that it
/// holds.
class UinputDevice
{
public:
    struct Description {
        const char *name;
        std::vector<quint16> keys;
        std::vector<quint16> relativeAxes;
        std::vector<quint16> absoluteAxes; ///< from 0 to `largest`
        std::vector<quint16> lights = {};
    };
    static constexpr qint32 largest = 0xFFFF;
    /// Where an absolute axis means that pixel of so many. Desktops cut off what is behind the point, so it
    /// is the middle.
    static qint32 positionOf(double pixel, double pixels)
    {
        return qint32(std::clamp((pixel + 0.5) / pixels, 0.0, 1.0) * largest);
    }
    static constexpr char node[] = "/dev/uinput";
    static constexpr char keyboard[] = "Virtual keyboard"; ///< the name of the one that types

    /// Null, with the reason in `errno`, where the user may not have such devices.
    static std::unique_ptr<UinputDevice> create(const Description &description);
    /// That reason in words, with what to do about it.
    static QString problem(int reason);
    ~UinputDevice();
    UinputDevice(const UinputDevice &) = delete;
    UinputDevice &operator=(const UinputDevice &) = delete;

    struct Event {
        quint16 type;
        quint16 code;
        qint32 value;
    };
    /// Sends events that belong together.
    void send(std::initializer_list<Event> events);

    /// What the kernel calls the device, such as "/dev/input/event5".
    QByteArray eventNode() const;
    /// The file that can be read when the lights change, and the next change, if there is one.
    int file() const { return file_; }
    std::optional<Event> takeChange();

private:
    explicit UinputDevice(int file) : file_(file) {}

    int file_;
};

} // namespace Platform
