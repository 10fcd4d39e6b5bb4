#pragma once

#include "Programming/Modifiers/ModifiedActionElement.h"
#include "Programming/Page/ElementPage.h"
#include "Programming/Tree/RootGroup.h"

/// Makes the dictionaries of programming for tests. Blocks have short names, and are found by them once the
/// programming is in the default root group.
class TestDocument
{
public:
    struct Block {
        QString name;
        QString type;
        QVariantMap settings = {};
    };

    /// A wire goes from a block's first output to an input: "from>to" or "from>to:1".
    QVariantMap page(const std::vector<Block> &blocks, const QStringList &wires = {},
                     const QVariantMap &settings = {});
    static QVariantMap group(const QVariantList &children, const QVariantMap &settings = {});
    /// As documents hold it. A name gets its identifier when it is first used.
    QString identifier(const QString &name);

    bool hasBlock(const QString &name) const { return find(name) != nullptr; }
    ActionElement &block(const QString &name) const;
    template <class T>
    T &block(const QString &name) const
    {
        return static_cast<T &>(block(name));
    }
    qint32 output(const QString &name) const { return block(name).connections().outputAtIndex(0)->value(); }

    /// Has a TestSource give the value, and runs a pass.
    void send(const QString &name, qint32 value) const;
    /// Has a TestSource give the value as a control does that has moved while its page rested.
    void settle(const QString &name, qint32 value) const;

private:
    std::shared_ptr<CorvaneElement> find(const QString &name) const;

    QMap<QString, quint64> identifiers_;
};

/// One page of programming that runs.
///
///     Programming programming{{{"key", "Toggle"}, {"out", "NOT", {{"Input Count", 1}}}}, {"key>out"}};
class Programming : public TestDocument
{
public:
    Programming(const std::vector<Block> &blocks, const QStringList &wires = {},
                const QVariantMap &pageSettings = {});
    ~Programming();

    /// The dictionary that such programming is made from.
    QVariantMap pageDictionary() const { return dictionary_; }
    ElementPage &page() const { return *page_; }

private:
    QVariantMap dictionary_;
    std::shared_ptr<ElementPage> page_;
};

/// A block that gives whatever a test tells it to, in the place of a device's control.
class TestSourceElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> outputRows() const override;
    void determineInitialValue() override {}
    bool updateOutputValue(bool actionsEnabled) override;
    qint32 next = 0;
};

/// The same, but modifiers can gate it.
class TestGatedElement : public ModifiedActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> outputRows() const override;
    bool modifierChanged(ModifierElement &modifier) override;
    bool updateOutputValue(bool actionsEnabled) override;
    qint32 next = 0;
};

/// A block that acts on the world, as far as tests need one: it keeps the values that it acted on.
class TestActorElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    std::span<const ConnectionRow> inputRows() const override;
    std::span<const ConnectionRow> outputRows() const override { return inputRows(); }
    void performAction() override { acted << connections().outputAtIndex(0)->value(); }
    QList<qint32> acted;
};
