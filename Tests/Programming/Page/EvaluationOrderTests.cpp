#include "Support/Programming.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>

namespace
{

/// Numbers blocks anew for every change, by following every way that does not come back to itself.
class PlainNumbers
{
public:
    void request(ActionElement &trigger) { number(trigger, 1); }
    quint32 of(ActionElement &element) { return numbers_[&element]; }

private:
    void number(ActionElement &element, quint32 value)
    {
        if (std::find(path_.begin(), path_.end(), &element) != path_.end() || numbers_[&element] >= value)
            return;
        numbers_[&element] = value;
        path_.push_back(&element);
        for (ActionElement *client : element.clientElementsOnPage())
            number(*client, value + 1);
        path_.pop_back();
    }

    std::map<ActionElement *, quint32> numbers_;
    std::vector<ActionElement *> path_;
};

TEST(EvaluationOrder, IsThatOfNumberingAnewEachTime)
{
    std::mt19937 random(1);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int wiring = 0; wiring < 300; ++wiring) {
        const int count = 2 + below(7);
        const int wiresInTen = 1 + below(5);
        const bool loops = wiring % 2;
        std::vector<TestDocument::Block> blocks;
        QStringList wires;
        for (int i = 0; i < count; ++i) {
            blocks.push_back({QString::number(i), "OR", {{"Input Count", 5}}});
            for (int input = 0; input < 5; ++input)
                if ((loops || i > 0) && below(10) < wiresInTen)
                    wires << QString("%1>%2:%3").arg(below(loops ? count : i)).arg(i).arg(input);
        }
        const Programming programming(blocks, wires);
        ElementPage &page = programming.page();
        const auto expectEqual = [&](const EvaluationOrder *order, PlainNumbers &plain) {
            for (const auto &element : page.elements())
                ASSERT_EQ(order->numberOf(*element), plain.of(*element)) << qPrintable(wires.join(" "));
        };

        // Several blocks change before the page is swept.
        for (int pass = 0; pass < 3; ++pass) {
            page.concludeAllUpdates();
            PlainNumbers plain;
            for (int change = 0; change < 3; ++change) {
                ActionElement &trigger = programming.block(QString::number(below(count)));
                page.requestUpdates(trigger, 1);
                plain.request(trigger);
                if (change == 2 || wiring % 4 < 2) // else they join the order together
                    expectEqual(page.schedule(), plain);
            }
        }

        // All at once, as for their initial values.
        PlainNumbers plain;
        std::vector<ActionElement *> all;
        for (const auto &element : page.elements()) {
            all.push_back(element.get());
            if (!plain.of(*element))
                plain.request(*element);
        }
        expectEqual(EvaluationOrder::from(all).get(), plain);
        if (HasFatalFailure())
            return;
    }
}

TEST(EvaluationOrder, PassesOverOnlyWhatAChangeDoesNotReach)
{
    // A long chain behind a gate, and behind that a block which the source feeds too.
    std::vector<TestDocument::Block> blocks{
        {"in", "TestSource"}, {"open", "TestSource"}, {"0", "AND"}, {"end", "XOR"}};
    QStringList wires{"in>0", "open>0:1", "100>end", "in>end:1"};
    for (int i = 1; i <= 100; ++i) {
        blocks.push_back({QString::number(i), "NOT"});
        wires << QString("%1>%2").arg(i - 1).arg(i);
    }
    const Programming programming(blocks, wires);
    for (const int open : {0, 1, 0})
        for (const int in : {1, 0, 1}) {
            programming.send("open", open);
            programming.send("in", in);
            EXPECT_EQ(programming.output("100"), open && in);
            EXPECT_EQ(programming.output("end"), in && !open);
        }
}

} // namespace
