#pragma once

#include "Platform/FileActions.h"
#include "Programming/Page/ActionElement.h"

#include <QUrl>

/// Base of the blocks that open something when their input turns ON. Their properties hold addresses as
/// texts, and the null marker for none.
class LaunchServiceElement : public ActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    static inline const QString resourceURLKey = "LaunchServiceElement_ResourceURL";
    static inline const QString applicationURLKey = "LaunchServiceElement_ApplicationURL";

    /// What is opened; empty when there is nothing.
    virtual QUrl normalizedResourceURL() const { return QUrl(resource_); }
    /// Empty for the default application.
    QUrl applicationURL() const
    {
        return application_.isEmpty() ? QUrl() : QUrl::fromLocalFile(application_);
    }

    void performAction() override;

protected:
    void settingChanged(const Setting &setting) override;
    QString applicationLine() const;

    QString resource_;
    Platform::FileActions files_;

private:
    static const Setting settings[];
    QVariant resourceProperty() const;
    bool changeResourceTo(const QVariant &url);
    QVariant storedApplication() const;
    QVariant applicationProperty() const;
    bool changeApplicationTo(const QVariant &url);

    QString application_; ///< its path
};

/// Opens a web address, or any other.
class URLElement : public LaunchServiceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// What a block for a dropped address is made from; empty when that is none.
    static QVariantMap defaultDictionaryWithURL(const QUrl &url);

    QUrl normalizedResourceURL() const override;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
};

/// Opens a file, a folder or an application. A path that is stored relative to the home folder finds the same
/// item of whoever opens the document.
class FinderElement : public LaunchServiceElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    /// What a block for a dropped item is made from; empty without a path.
    static QVariantMap defaultDictionaryWithPath(const QString &path);

    QString path() const { return QUrl(resource_).toLocalFile(); }
    /// As users know the item.
    QString itemName() const;
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    QVariant storedPath() const;
    QVariant pathProperty() const { return path(); }
    bool changePathTo(const QVariant &path);
    bool takeResource(const QVariant &url);
    QVariant canBeRelative() const;
    QVariant relativeProperty() const { return int(isRelative_ && canBeRelative().toBool()); }
    bool changeRelativeTo(const QVariant &value);
    /// Moves a path in another user's home folder to this user's.
    void normalizePath();

    bool isRelative_ = false;
};
