// Footsteps, as others hear and see them.
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/audio/PlaySoundOnStart.h"
#include "game/effects/FootprintSystem.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

// Everything is counted on the host while the second player walks, so steps and prints must show
// up on a peer other than the walker's.
TEST_CASE("a walk can be heard step by step, and leaves prints on the hall's floor") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &walker = crew[1];
    crew.Run(0.5);
    host.Stand({-15, 0, 13}, {-12, 1, 13}), walker.Stand({-12, 0, 16.5f}, {0, 1.6f, 16.5f});
    crew.Run(1);
    auto prints = [&] {
        return host.Do([] { return int(FootprintSystem::Instance()->particles->particles.size()); });
    };
    int steps = 0, before = prints();
    auto listen = [&](double seconds) {
        for (double time = 0; time < seconds; time += crew.frameSeconds) {
            crew.Frame();
            // Sounds are added up frame by frame. One that is still found in the next frame counts
            // again, so the limits below rely on each being found once.
            steps += host.Do([] {
                const GameObject* step = Assets::LoadTemplate("Effects/Knocks/StepConcrete");
                int heard = 0;
                for (PlaySoundOnStart* sound : GameObject::FindAll<PlaySoundOnStart>())
                    heard += sound->gameObject.Template() == step;
                return heard;
            });
        }
    };
    walker.Hold(Key::W);
    listen(3); // in which a player takes about nine steps
    walker.Release(Key::W);
    CHECK(steps >= 7);
    CHECK(steps <= 11);
    CHECK(prints() - before >= 7);
    CHECK(prints() - before <= 12);
    // The steps of this second are thrown away, as the walker may still be halting and replanting
    // its feet. The two seconds of standing after it must be silent.
    listen(1);
    steps = 0;
    listen(2);
    CHECK(steps == 0);
}
