#pragma once

#include "Editor/Forms/PropertiesController.h"

#include <QPointer>
#include <QUrl>

class QComboBox;

/// The pop-up that says which application opens what File or Folder and URL blocks open. Finding the
/// applications takes reading all desktop files, so that is done beside the main thread.
class ApplicationChooser : public ControlView
{
public:
    ApplicationChooser(PropertiesController &controller, const Forms::Control &control);

    void display(const QVariant &value) override;
    int neededWidth() const override { return PropertiesController::formWidth(); }

private:
    struct RemoteResourcePair {
        QUrl resource;
        QString application; ///< empty for the default one
        bool operator==(const RemoteResourcePair &) const = default;
    };
    struct RemoteResourceInfo {
        bool isApplication;       ///< and so needs none to open it
        QStringList applications; ///< the default one first
    };

    struct ApplicationFace {
        QString name;
        QString icon; ///< as its desktop entry says
    };

    void updateMenu();
    void lookUp(const QList<QUrl> &resources, QStringList applications);
    void fillMenu();
    void addDefault(const QStringList &shown);
    void addApplications(KnownText heading, QStringList paths, const QStringList &shown);
    void addItem(const QString &title, const QVariant &application = {}, const QIcon &icon = {});
    /// The one that all the resources have; empty where they have none, null where they differ.
    std::optional<QString> commonDefault() const;
    /// Applications of one name are told apart by their folders.
    QString titleOf(const QString &path, const QStringList &shown) const;
    QIcon iconOf(const QString &path) const;
    void selectChosen();
    void itemChosen();
    void choose(const QString &application);

    QComboBox *popUp_;
    std::vector<RemoteResourcePair> remoteResourcePairs_;
    QHash<QUrl, RemoteResourceInfo> finderItemInfoCache_;
    QHash<QString, ApplicationFace> faces_; ///< of applications, by their paths
    bool isLookingUp_ = false;
    QPointer<QWidget> openPanel_;
    /// A look-up that ends after the form has gone finds this empty.
    const std::shared_ptr<ApplicationChooser *> self_ = std::make_shared<ApplicationChooser *>(this);
};
