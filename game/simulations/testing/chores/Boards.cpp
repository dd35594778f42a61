#include "engine/objects/GameObject.h"
#include "game/facility/Marker.h"
#include "game/facility/Whiteboard.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"

// A line that turns here and there, with any free marker, or with the eraser
static Routine Draw(Worker& me) {
    std::vector<Whiteboard*> boards = GameObject::FindAll<Whiteboard>();
    const Whiteboard& board = *boards.at(size_t(me.random.Int(0, int(boards.size()))));
    Vector3 before = board.transform.ToWorldPoint({0, 0, 1});
    before.y = 0;
    co_await me.WalkTo(before);
    bool isReady = Distance(me.Feet(), before) < 1;
    if (isReady) co_await me.Take<Marker>(isReady);
    if (!isReady) co_return;
    me.Note("draws on a board");
    co_await me.WalkTo(before);
    auto somewhere = [&] {
        return board.transform.ToWorldPoint({me.random.Float(-0.6f, 0.6f), me.random.Float(-0.3f, 0.3f), 0});
    };
    co_await me.LookAt(somewhere());
    me.HoldButton("leftButton");
    for (int lines = me.random.Int(2, 7); lines > 0; --lines) co_await me.LookAt(somewhere());
    me.HoldButton("leftButton", false);
}
static Chore s_draw("draws", {0.5f, 0.5f, 1}, Draw);
