#pragma once

#include <memory>
#include <vector>

#include <X11/Xatom.h>
#include <X11/Xlib.h>

namespace Platform
{

/// A connection to the X server, for the classes that speak to it. Included by their sources only, since the
/// server's header takes common words for itself.
struct X11Connection {
    Display *display;
    Window root;
    bool isLost = false;

    /// Null without a server.
    static std::unique_ptr<X11Connection> open();
    ~X11Connection();
    X11Connection(const X11Connection &) = delete;
    X11Connection &operator=(const X11Connection &) = delete;

    /// Elements are of type char for texts and long for anything else.
    template <class Element>
    std::vector<Element> property(Window window, const char *name, Atom type = XA_CARDINAL) const
    {
        Atom foundType = 0;
        int bits = 0;
        unsigned long count = 0;
        unsigned long rest = 0;
        unsigned char *data = nullptr;
        const Atom atom = ::XInternAtom(display, name, False);
        std::vector<Element> elements;
        if (::XGetWindowProperty(display, window, atom, 0, 0x1000, False, type, &foundType, &bits, &count,
                                 &rest, &data) == Success &&
            data) {
            if (bits == (sizeof(Element) == 1 ? 8 : 32))
                elements.assign(reinterpret_cast<Element *>(data), reinterpret_cast<Element *>(data) + count);
            ::XFree(data);
        }
        return elements;
    }

    Window activeWindow() const;

private:
    explicit X11Connection(Display *opened);
};

} // namespace Platform
