#pragma once

#include "Applications/ApplicationFiles.h"
#include "Basics/PropertyHolder.h"
#include "Platform/Applications.h"

/// Posted when the application came to the wanted layer or left it.
extern const Platform::NotificationName ProcessInfoTargetLayerSatisfiedChanged;

/// One application, and the layer at which the user wants it: running, in front, in the background, or not
/// so. It follows one running instance of the application and always knows whether the wish is met.
class ProcessInfo : public PropertyHolder
{
public:
    static const HolderClass classObject;
    const HolderClass &classOf() const override { return classObject; }

    /// The layers that users choose from, by the numbers that documents hold. `Mixed` only stands for the
    /// different layers of several conditions that are shown as one.
    enum TargetLayer : qint64 {
        Running,
        Foreground,
        Background,
        NotRunning,
        NotForeground,
        NotBackground,
        Mixed
    };
    /// Where the application is now.
    enum class ProcessLayer { Foreground = 1, Background, NotRunning };

    /// Without an application, until it is read from a dictionary.
    ProcessInfo();

    /// Null for a helper process that can't be chosen.
    static std::shared_ptr<ProcessInfo>
    processInfoWithRunningApplication(const Platform::Application &application);
    static std::shared_ptr<ProcessInfo> processInfoWithPath(const QString &path, qint64 layer);
    std::shared_ptr<ProcessInfo> copy() const;

    bool initWithDictionary(const QVariantMap &dictionary) override;
    QVariantMap dictRepresentation() const override;
    QString description() const override;

    /// Equal requirements name the same application, copies want it at the same layer too.
    bool isEqual(const ProcessInfo &other) const { return URL() == other.URL(); }
    bool isCopyOfProcessInfo(const ProcessInfo &other) const;

    /// The path of the application; empty without one.
    const QString &URL() const { return file_.URL; }
    QString displayName() const;
    ApplicationStyle style() const { return ApplicationStyle(style_); }
    qint64 targetLayer() const { return targetLayer_; }
    void setTargetLayer(qint64 layer);
    ProcessLayer processLayer() const { return processLayer_; }
    bool targetLayerSatisfied() const { return targetLayerSatisfied_; }
    /// The running instance, or null.
    const Platform::Application &application() const { return application_; }

    bool matchesApplication(const Platform::RunningApplication &application) const;
    /// Whether it is a desktop file whose command is just that program. It is not where the program is a
    /// runtime, such as python3, which runs the applications of many.
    bool startsProgram(const QString &executable) const;
    /// Looks anew where the running instance is, but not for another one.
    void recalculateTargetLayerSatisfied();

    static QString stringForLayer(qint64 layer);

private:
    static const Setting settings[];
    bool readPath(const QVariant &path);
    bool readReference(const QVariant &reference);

    void locateRunningApplication();
    void follow(const Platform::Application &application);
    bool isInFront() const;
    void frontApplicationChanged(const Platform::Application &front);
    void updateLayerSatisfiedFlag();

    ApplicationFile file_;
    QString displayName_;
    qint64 style_ = 0;
    QVariantMap reference_; ///< of a Java program: the application that launched the runtime
    qint64 targetLayer_ = Foreground;
    ProcessLayer processLayer_ = ProcessLayer::NotRunning;
    bool targetLayerSatisfied_ = false;
    Platform::Application application_;
    std::shared_ptr<void> interest_; ///< in running programs
    Platform::Observations observations_;
};
