#pragma once

#include "Applications/ProcessInfoController.h"
#include "Programming/Modifiers/ModifiedActionElement.h"

/// Its output is ON while chosen applications run, are in front, or are as else the user asks.
class ApplicationElement : public ModifiedActionElement
{
public:
    static const ElementClass classObject;
    const ElementClass &classOf() const override { return classObject; }

    ApplicationElement();
    bool initWithDictionary(const QVariantMap &dictionary) override;

    const std::shared_ptr<ProcessInfoController> &processInfoController() const { return condition_; }
    void doAddProcessInfo(const std::shared_ptr<ProcessInfo> &info) { condition_->doAddProcessInfo(info); }
    void doRemoveProcessInfo(const std::shared_ptr<ProcessInfo> &info)
    {
        condition_->doRemoveProcessInfo(info);
    }
    void doChangeModeTo(qint64 mode) { condition_->doChangeModeTo(mode); }

    bool updateOutputValue(bool actionsEnabled) override;
    void determineInitialValue() override;
    bool modifierChanged(ModifierElement &modifier) override;
    void hierarchyDidChange() override;
    QSizeF backgroundImageSize() const override { return {180, 28}; }
    QStringList settingsLines() const override;

protected:
    void updateImageBuilder(ElementImageBuilder &builder) const override;

private:
    static const Setting settings[];
    QVariant storedCondition() const { return condition_->dictRepresentation(); }
    void observeCondition();
    /// What the output is to become; nothing when it stays as it is.
    std::optional<qint32> newValue() const;
    void followCondition();

    std::shared_ptr<ProcessInfoController> condition_ = std::make_shared<ProcessInfoController>();
    QString olderPath_; ///< older documents name one application
    qint64 olderLayer_ = ProcessInfo::Foreground;
    bool isBuilt_ = false; ///< the tree has it. Until then nothing runs for it.
    /// From when it hears of an event until the pass for that, before which pages settle: whether its
    /// Modifiers were correct.
    std::optional<bool> news_;
};
