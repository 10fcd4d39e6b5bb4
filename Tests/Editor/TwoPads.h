#pragma once

#include "Basics/CorvaneUndoManager.h"
#include "Editor/Palette/PaletteItem.h"
#include "Kit/CellList.h"
#include "Programming/Sources/SourceElement.h"
#include "Support/Sources.h"
#include "Support/TestMachine.h"

#include <QApplication>
#include <QMimeData>
#include <QTest>
#include <QTreeWidget>

/// Two equal pads with keys and lights, and what users do with them in the windows.
struct TwoPads {
    static constexpr quint32 port(quint32 number)
    {
        return Platform::SimulatedHID::firstPort + number * 0x1'0000;
    }

    /// The editor takes only the sticks of the pads' maker.
    static Platform::HIDModel stickModel()
    {
        Platform::HIDModel model = HIDModels::joystick();
        model.vendorID = 0x05F3;
        model.productID = 0x7001;
        model.product = "Stick";
        return model;
    }

    /// Ends the turn, and lets so much time pass.
    static void pass(double seconds = 0.02)
    {
        testMachine().settle();
        CorvaneUndoManager::currentUndoManager()->endTurn();
        testMachine().advance(seconds);
        QApplication::processEvents();
    }
    static void hold(Platform::SimulatedHID &pad, quint32 key, bool isDown = true)
    {
        pad.set(9, key, isDown);
        pass();
    }
    static void tap(Platform::SimulatedHID &pad, quint32 key)
    {
        hold(pad, key);
        hold(pad, key, false);
    }

    static PaletteItem paletteItem(const std::shared_ptr<HIDActivitySource> &source, const QString &title)
    {
        for (const PaletteSection &section : sectionsOfSource(source))
            for (const PaletteItem &item : section.items)
                if (item.title() == title)
                    return item;
        throw std::runtime_error("The palette has no " + title.toStdString());
    }

    /// "Button 3 of 2": the block's control, and which of equal devices has it.
    static QString controlOf(const std::shared_ptr<CorvaneElement> &block)
    {
        const auto &source = dynamic_cast<const SourceElement &>(*block);
        return source.identity() ? source.elementName() + " of " +
                                       QString::number(source.identity()->deviceAttributes()->index())
                                 : "none";
    }

    enum Segment { On, Off, NotUsed };
    static void clickSegment(QTreeWidget &list, const QString &title, Segment segment)
    {
        const QTreeWidgetItem *row = list.findItems(title, Qt::MatchExactly).value(0);
        if (!row)
            throw std::runtime_error("The list has no " + title.toStdString());
        list.scrollToItem(row);
        const QRect cell = list.visualRect(list.indexFromItem(row, 1));
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                          {cell.left() + cell.width() * (2 * segment + 1) / 6, cell.center().y()});
        pass();
    }
    /// "Button 1 ON, Button 4 ?": the rows that are used, or in which the blocks differ.
    static QString usedRows(const QTreeWidget &list)
    {
        QStringList rows;
        for (int index = 0; index < list.topLevelItemCount(); ++index)
            if (const QTreeWidgetItem &row = *list.topLevelItem(index); row.text(1) != "–")
                rows << row.text(0) + ' ' + (row.text(1).isEmpty() ? "?" : row.text(1));
        return rows.join(", ");
    }

    Platform::SimulatedHID firstPad{testMachine(), HIDModels::truePad()},
        secondPad{testMachine(), HIDModels::truePad()};
    const std::shared_ptr<HIDActivitySource> first = Sources::attach(firstPad, port(0));
    const std::shared_ptr<HIDActivitySource> second = Sources::attach(secondPad, port(1));
};
