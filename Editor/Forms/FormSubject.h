#pragma once

#include "Editor/Forms/Controls.h"
#include "Editor/Shared/Selection.h"

/// What a form shows and writes: the selected objects, or a draft.
class FormSubject
{
public:
    using Values = Forms::Values;

    virtual ~FormSubject() = default;

    /// What its objects have in common; with a class, those of that class.
    virtual Values values(const char *onlyFor = nullptr) const = 0;
    virtual std::vector<Values> valuesOfEach(const char *onlyFor = nullptr) const = 0;
    /// A user's edit: what changes in each of the objects, in the order of `valuesOfEach`. Those in a row
    /// that name the same `run` belong together, as the keys typed into a field.
    virtual void write(const std::vector<Values> &changes, const void *run = nullptr,
                       const char *onlyFor = nullptr) = 0;

    /// Set by the form that shows it.
    std::function<void()> changed;

protected:
    void tellChange() const;
};

/// An edit goes to all of them at once, as one undo step.
class SelectedObjects : public FormSubject
{
public:
    explicit SelectedObjects(Selection::Elements elements);

    const Selection::Elements &elements() const { return elements_; }
    Values values(const char *onlyFor) const override;
    std::vector<Values> valuesOfEach(const char *onlyFor) const override;
    void write(const std::vector<Values> &changes, const void *run, const char *onlyFor) override;
    /// An edit that is more than new values.
    void edit(const std::function<void(CorvaneElement &)> &change, const void *run);

private:
    Selection::Elements ofClass(const char *className) const;

    const Selection::Elements elements_;
    Platform::Observations observations_;
};

/// Edits that wait for OK or Update.
class Draft : public FormSubject
{
public:
    explicit Draft(Values original) : original_(std::move(original)) {}

    Values values(const char *onlyFor = nullptr) const override;
    std::vector<Values> valuesOfEach(const char *) const override { return {values()}; }
    void write(const std::vector<Values> &changes, const void *run = nullptr,
               const char *onlyFor = nullptr) override;

    /// The properties that differ from the original's.
    const Values &changes() const { return changes_; }
    /// The original has changed, or has taken the changes. Edits of its other properties stay.
    void setOriginal(Values original);
    void discardChanges();

private:
    void dropWhatEqualsOriginal();

    Values original_;
    Values changes_;
};
