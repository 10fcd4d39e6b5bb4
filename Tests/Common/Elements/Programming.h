#pragma once

#include "Common/Elements/ActionElement.h"
#include "Common/Elements/ElementPage.h"
#include "Common/Elements/RootGroup.h"

/// Programming for tests: blocks by short names, and wires between them, on a page of the default root group.
///
///     Programming programming{{{"key", "Toggle"}, {"out", "NOT", {{"Input Count", 1}}}}, {"key>out"}};
class Programming
{
public:
    struct Block {
        QString name;
        QString type;
        QVariantMap settings = {};
    };

    /// A wire goes from a block's first output to an input: "from>to" or "from>to:1".
    Programming(const std::vector<Block> &blocks, const QStringList &wires = {}, const QVariantMap &pageSettings = {});
    ~Programming();

    ActionElement &block(const QString &name) const;
    template <class T> T &block(const QString &name) const { return static_cast<T &>(block(name)); }
    qint32 output(const QString &name) const { return block(name).connections().outputAtIndex(0)->value(); }
    /// The dictionary that such programming is made from.
    QVariantMap pageDictionary() const { return dictionary_; }
    ElementPage &page() const { return *page_; }

    /// Gives a block's input a value, as if it came over a wire, and runs a pass.
    void send(const QString &name, qint32 value, size_t input = 0);

private:
    QVariantMap dictionary_;
    QMap<QString, quint64> identifiers_;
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
    bool updateOutputValue(bool actionsEnabled, bool handleInvalid) override;
    qint32 next = 0;
};
