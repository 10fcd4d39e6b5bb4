#include "Programming/Page/EvaluationOrder.h"

#include "Programming/Page/ActionElement.h"
#include "Programming/Wiring/ConnectionController.h"

#include <algorithm>
#include <unordered_map>

namespace
{

/// The part of a page's wiring that can be reached from some blocks, with the numbers of the blocks.
class Numbering
{
public:
    explicit Numbering(const std::vector<EvaluationOrder::Step> &steps)
    {
        for (const auto &step : steps)
            node(*step.element).number = step.number;
    }

    void number(std::span<ActionElement *const> triggers)
    {
        std::vector<size_t> starts;
        for (ActionElement *trigger : triggers)
            if (const size_t start = indexOf(*trigger); !nodes_[start].number)
                starts.push_back(start);
        explore(starts);
        if (!numberInOneGo(starts))
            for (const size_t start : starts)
                if (!nodes_[start].number)
                    numberFrom(start);
    }

    std::vector<EvaluationOrder::Step> steps() const
    {
        std::vector<EvaluationOrder::Step> steps;
        steps.reserve(nodes_.size());
        for (const Node &each : nodes_)
            if (each.number)
                steps.push_back({each.element, each.number});
        std::sort(steps.begin(), steps.end());
        return steps;
    }

private:
    struct Node {
        ActionElement *element;
        quint32 number = 0;
        quint32 waitingFor = 0;
        bool explored = false;
        bool onPath = false;
        quint64 search = 0; ///< the last that came by
        std::vector<size_t> clients = {};
    };

    size_t indexOf(ActionElement &element)
    {
        const auto [place, isNew] = indexes_.try_emplace(&element, nodes_.size());
        if (isNew)
            nodes_.push_back({&element});
        return place->second;
    }
    Node &node(ActionElement &element) { return nodes_[indexOf(element)]; }

    void explore(std::vector<size_t> open)
    {
        while (!open.empty()) {
            const size_t index = open.back();
            open.pop_back();
            if (std::exchange(nodes_[index].explored, true))
                continue;
            std::vector<size_t> clients;
            for (ActionElement *client : nodes_[index].element->clientElementsOnPage())
                clients.push_back(indexOf(*client));
            open.insert(open.end(), clients.begin(), clients.end());
            nodes_[index].clients = std::move(clients);
        }
    }

    /// Without loops in the wiring, blocks can be numbered once all that feed them are. Answers false, with
    /// all numbers as they were, when there is a loop.
    bool numberInOneGo(const std::vector<size_t> &starts)
    {
        std::vector<quint32> numbers(nodes_.size());
        size_t open = 0;
        for (Node &each : nodes_) {
            open += each.explored;
            for (const size_t client : each.clients)
                ++nodes_[client].waitingFor;
        }
        for (const size_t start : starts)
            numbers[start] = 1;
        std::vector<size_t> ready;
        for (size_t i = 0; i < nodes_.size(); ++i)
            if (nodes_[i].explored && !nodes_[i].waitingFor)
                ready.push_back(i);
        for (; !ready.empty(); --open) {
            const size_t index = ready.back();
            ready.pop_back();
            const bool isRaised = numbers[index] > nodes_[index].number;
            for (const size_t client : nodes_[index].clients) {
                if (isRaised)
                    numbers[client] = std::max(numbers[client], numbers[index] + 1);
                if (!--nodes_[client].waitingFor)
                    ready.push_back(client);
            }
        }
        if (open)
            return false;
        for (size_t i = 0; i < nodes_.size(); ++i)
            nodes_[i].number = std::max(nodes_[i].number, numbers[i]);
        return true;
    }

    /// Follows every way from the block that does not come back to itself, and raises the numbers on it.
    ///
    /// A loop is cut at a Modifier where it has one. The block that this gates asks for another sweep when it
    /// changes, but what a wire brings to a block after its turn is lost.
    void numberFrom(size_t start)
    {
        struct Place {
            size_t index;
            size_t nextClient;
        };
        std::vector<Place> path;
        std::vector<size_t> gated; ///< those that are not to wait for their Modifier
        const auto enter = [&](size_t index, quint32 number) {
            Node &entered = nodes_[index];
            if (entered.onPath || entered.number >= number)
                return;
            entered.number = number;
            entered.onPath = true;
            path.push_back({index, 0});
        };
        enter(start, 1);
        while (!path.empty()) {
            Place &place = path.back();
            Node &current = nodes_[place.index];
            if (place.nextClient < current.clients.size()) {
                const size_t client = current.clients[place.nextClient++];
                if (isGate(current) && feedsPath(client))
                    gated.push_back(client);
                else
                    enter(client, current.number + 1);
            } else {
                current.onPath = false;
                path.pop_back();
            }
        }
        for (const size_t each : gated)
            if (!nodes_[each].number)
                numberFrom(each);
    }

    /// Whether the blocks behind are those that it gates.
    static bool isGate(const Node &node) { return !node.element->connections().outputCount(); }

    /// Whether wires lead from the block back to the way that is being followed.
    bool feedsPath(size_t start)
    {
        ++search_;
        std::vector<size_t> open{start};
        while (!open.empty()) {
            Node &each = nodes_[open.back()];
            open.pop_back();
            if (each.onPath)
                return true;
            if (std::exchange(each.search, search_) != search_ && !isGate(each))
                open.insert(open.end(), each.clients.begin(), each.clients.end());
        }
        return false;
    }

    std::vector<Node> nodes_;
    std::unordered_map<const ActionElement *, size_t> indexes_;
    quint64 search_ = 0;
};

} // namespace

bool EvaluationOrder::Step::operator<(const Step &other) const
{
    return number != other.number ? number < other.number
                                  : element->identifier() < other.element->identifier();
}

EvaluationOrder::Pointer EvaluationOrder::numbered(std::vector<Step> steps,
                                                   std::span<ActionElement *const> triggers)
{
    Numbering numbering(steps);
    numbering.number(triggers);
    return new EvaluationOrder(numbering.steps());
}

void EvaluationOrder::destroy() const { delete this; }

EvaluationOrder::Pointer EvaluationOrder::from(std::span<ActionElement *const> triggers)
{
    return numbered({}, triggers);
}

EvaluationOrder::Pointer EvaluationOrder::joinedBy(const std::vector<ActionElement *> &triggers) const
{
    for (const Joined &joined : joined_)
        if (joined.wiring == ConnectionController::wiring && joined.triggers == triggers)
            return joined.order;
    std::erase_if(joined_,
                  [](const Joined &joined) { return joined.wiring != ConnectionController::wiring; });

    Pointer order = numbered(steps_, triggers);
    constexpr size_t mostKept = 32;
    if (joined_.size() < mostKept)
        joined_.push_back({triggers, ConnectionController::wiring, order});
    return order;
}

EvaluationOrder::Pointer EvaluationOrder::without(const ActionElement &element) const
{
    std::vector<Step> steps = steps_;
    std::erase_if(steps, [&](const Step &step) { return step.element == &element; });
    return new EvaluationOrder(std::move(steps));
}

void EvaluationOrder::findStretches() const
{
    for (quint32 i = 0; i < steps_.size(); ++i)
        places_.emplace(steps_[i].element, i);
    stretches_.resize((steps_.size() + stretchLength - 1) / stretchLength);
    for (size_t i = 0; i < steps_.size(); ++i) {
        Stretch &stretch = stretches_[i / stretchLength];
        stretch.needsFreshInput &= steps_[i].element->needsFreshInput();
        for (const ActionElement *client : steps_[i].element->connections().clientElements())
            if (const auto place = places_.find(client); place != places_.end())
                stretch.lastFed = std::max(stretch.lastFed, place->second / stretchLength);
    }
}

void EvaluationOrder::evaluate(bool actionsEnabled) const
{
    const auto evaluateSteps = [&](size_t from, size_t count) {
        for (const Step &step : std::span(steps_).subspan(from, std::min(count, steps_.size() - from)))
            step.element->updateOutputValue(actionsEnabled);
    };
    if (steps_.size() <= stretchLength)
        return evaluateSteps(0, steps_.size());
    if (stretches_.empty())
        findStretches();
    const std::span stretches(stretches_);
    size_t lastFed = 0;
    for (size_t i = 0; i < stretches.size(); ++i) {
        if (i > lastFed && stretches[i].needsFreshInput)
            continue;
        Pass::current.outputWasSet = false;
        evaluateSteps(i * stretchLength, stretchLength);
        if (Pass::current.outputWasSet)
            lastFed = std::max(lastFed, stretches[i].lastFed);
    }
}

quint32 EvaluationOrder::numberOf(const ActionElement &element) const
{
    if (steps_.size() <= stretchLength) {
        const auto step = std::ranges::find(steps_, &element, &Step::element);
        return step == steps_.end() ? 0 : step->number;
    }
    if (stretches_.empty())
        findStretches();
    const auto place = places_.find(&element);
    return place == places_.end() ? 0 : steps_[place->second].number;
}
