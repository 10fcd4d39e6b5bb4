#pragma once

#include <QMap>
#include <QVariant>

enum class ConnectionType : qint8;

/// Collects programming that is written down block by block, with names in the place of identifiers. What the
/// program would refuse or pass over in silence throws a ScenarioError.
class ProgrammingText
{
public:
    /// What follows is in the group, until its end.
    void beginGroup(const QString &title, const QVariantMap &settings);
    void endGroup();
    /// What follows is on the page, until the next page or group.
    void addPage(const QString &title, const QVariantMap &settings);
    /// What a group holds beside pages and groups.
    void addItem(const QVariantMap &dictionary) { collections().append({dictionary}); }
    void addBlock(const QString &name, const QString &type, const QVariantMap &settings);
    /// "a>b>c" wires first outputs to first inputs; "a.1>b:2" the second output to the third input.
    void addWire(const QString &wire);
    /// The block acts only while the modifier is ON, or only while it is OFF.
    void addRequirement(const QString &block, const QString &modifier, bool isOn);

    /// As a programming document holds it. Empty once more afterwards.
    QVariantList takePages();

private:
    struct Collection {
        QVariantMap settings;
        QList<Collection> children = {}; ///< of a group
        QStringList blocks = {};         ///< of a page
        QVariantMap wires = {};
    };
    struct Block {
        quint64 identifier;
        QVariantMap settings;
        QList<ConnectionType> inputs = {};
        QList<ConnectionType> outputs = {};
    };

    QList<Collection> &collections();
    void addCollection(const QString &type, const QString &title, QVariantMap settings);
    Collection &currentPage();
    Block &block(const QString &name);
    QVariantList dictionariesOf(const QList<Collection> &collections) const;

    QList<Collection> roots_;
    qsizetype groupDepth_ = 0; ///< how many groups are open: each is the last of its level
    QMap<QString, Block> blocks_;
};
