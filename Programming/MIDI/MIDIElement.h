#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Basics/MIDIConfiguration.h"
#include "Programming/MIDI/VXMIDI.h"
#include "Programming/Page/ActionElement.h"

/// A type of MIDI block. Types that differ only in what stands here share their code.
struct MIDIType : ElementClass {
    KnownText message = {}; ///< what its blocks call their kind of message
};

template <class Family, const MIDIType &type>
std::shared_ptr<Platform::Object> makeMIDIElement()
{
    struct Block : Family {
        const ElementClass &classOf() const override { return type; }
    };
    return std::make_shared<Block>();
}

/// What input and output blocks have in common: a channel, and the source or output that they belong to.
template <class Base>
class MIDIElement : public Base
{
protected:
    /// The property that holds the attributes follows when their output gets another name.
    explicit MIDIElement(const char *attributesProperty)
    {
        this->observations_.observe(MIDIConfigurationVirtualOutputRenamedNotification,
                                    [this, attributesProperty](const Platform::Notification &notification) {
                                        QVariantMap renamed = attributes_;
                                        renamed.insert("Name", notification.info.value("Name"));
                                        if (renamed.value("Identifier") ==
                                                notification.info.value("Identifier") &&
                                            this->setProperty(renamed, attributesProperty))
                                            CorvaneUndoManager::currentUndoManager()->setDirty();
                                    });
    }

    QString endpointName() const { return attributes_.value("Name").toString(); }
    QString messageName() const { return localized(static_cast<const MIDIType &>(this->classOf()).message); }
    QString channelText() const { return localized("Ch%lu", channel_); }

    QVariant storedAttributes() const { return attributes_.isEmpty() ? QVariant() : attributes_; }
    QVariant attributesProperty() const
    {
        return attributes_.isEmpty() ? Platform::nullMarker() : attributes_;
    }
    bool changeAttributesTo(const QVariant &attributes)
    {
        return !Platform::areEqual(std::exchange(attributes_, attributes.toMap()), attributes.toMap());
    }

    QVariantMap attributes_; ///< as the document holds them, whoever wrote them
    quint32 channel_ = 0;
};

/// A setting for a data byte of a message.
inline Setting dataByteSetting(const char *key, Field field, const char *refusal, unsigned touches = Face)
{
    return {.key = key, .field = field, .maximum = Limit{0x7F, refusal}, .touches = touches};
}
