#pragma once

#include "Support/Programming.h"
#include "Support/TestMachine.h"

#include "Basics/CorvaneUndoManager.h"
#include "Programming/Notes/ElementNote.h"

/// A page on which "source" feeds "fed"; "free" and "number" have nothing wired to them.
///
///     source (100, 20)    free (400, 100)
///     fed (100, 100)      number (400, 300)
struct EditedPage : Programming {
    EditedPage()
        : Programming(
              {{"source", "TestSource"}, {"fed", "TestActor"}, {"free", "NOT"}, {"number", "AbsoluteValue"}},
              {"source>fed"})
    {
        block("source").moveToWorkspaceLocation({100, 20});
        block("fed").moveToWorkspaceLocation({100, 100});
        block("free").moveToWorkspaceLocation({400, 100});
        block("number").moveToWorkspaceLocation({400, 300});
    }
    ~EditedPage() { undoManager->removeAllActions(); }

    QPointF location(const QString &name) const { return block(name).locationInWorkspace(); }
    QPointF bodyOf(const QString &name) const { return location(name) + QPointF(30, 20); }
    QPointF inputOf(const QString &name) const { return block(name).input().locationInWorkspace(); }
    QPointF outputOf(const QString &name) const { return block(name).output().locationInWorkspace(); }
    static ActionElement *feederOf(const ActionElement &fed)
    {
        return fed.connections().conditionElements().front();
    }
    ActionElement *feederOf(const QString &name) const { return feederOf(block(name)); }

    ElementNote &writeNote(const QString &name, const QString &text) const
    {
        ElementNote &note = *block(name).note();
        note.setProperty(QVariant::fromValue(AttributedText(text, {})), "AttributedText");
        return note;
    }

    void undo() const
    {
        undoManager->endTurn();
        undoManager->undo();
        undoManager->endTurn();
    }

    const std::shared_ptr<CorvaneUndoManager> undoManager = CorvaneUndoManager::currentUndoManager();
};
