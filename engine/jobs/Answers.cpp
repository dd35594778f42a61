#include "engine/jobs/Answers.h"

#include "engine/objects/Component.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"

namespace {

struct Expected {
    Ref<const Component> owner;
    bool owned;
    std::function<bool()> isDone; // null: already done
    std::function<void()> answer;

    bool IsDropped() const { return owned && !owner; }
};

struct Expectations {
    std::vector<Expected> list; // in the order they were asked for

    void Answer() {
        // Anything asked for by these answers joins the new list and waits for the next frame.
        std::vector<Expected> asked, waiting;
        asked.swap(list);
        for (Expected& each : asked) {
            bool behind = std::any_of(waiting.begin(), waiting.end(), [&](const Expected& other) {
                return each.owned && other.owner == each.owner;
            });
            if (behind || (each.isDone && !each.isDone()))
                waiting.push_back(std::move(each));
            else if (!each.IsDropped())
                Peer::Current().Run("answer", each.owner.Get(), each.answer);
        }
        list.insert(list.begin(), std::make_move_iterator(waiting.begin()),
                    std::make_move_iterator(waiting.end()));
    }
};
PeerLocal<Expectations> s_expectations;

FrameHook s_answers(FrameStep::Answers, "Answers", [] { s_expectations->Answer(); });
}

void ExpectAnswer(const Component* owner, std::function<bool()> isDone, std::function<void()> answer) {
    s_expectations->list.push_back({owner, owner != nullptr, std::move(isDone), std::move(answer)});
}
