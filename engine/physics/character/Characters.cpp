#include "engine/physics/character/Characters.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/character/CharacterMotor.h"
#include "engine/physics/character/Mover.h"

namespace {
PeerLocal<Characters> s_characters;
FrameHook s_stepCharacters(FrameStep::Movers, "Characters", [] { s_characters->Step(); });
FrameHook s_drawCharacters(
    FrameStep::DrawnPoses, "Characters", [] { s_characters->Draw(); }, -1); // before their child bodies
}

Characters& Characters::Current() { return *s_characters; }

// A controller can disable or destroy any of them along the way.
void Characters::Step() {
    for (Ref<Mover> mover : std::vector<Ref<Mover>>(movers.begin(), movers.end()))
        if (mover && mover->IsActive()) mover->Step(Time::FixedDelta);
    for (Ref<CharacterMotor> motor : std::vector<Ref<CharacterMotor>>(motors.begin(), motors.end()))
        if (motor && motor->IsActive()) motor->Step(Time::FixedDelta);
}

void Characters::Draw() {
    float way = Clamp01(float((Time::Now() - Time::Fixed()) / double(Time::FixedDelta)));
    for (CharacterMotor* motor : motors) motor->Draw(way);
}
