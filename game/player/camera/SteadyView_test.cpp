// Whoever gets sick of a swaying view can have it steady.
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/PlayerOptions.h"
#include "game/settings/Settings.h"

#include <doctest/doctest.h>

TEST_CASE("a steady view sways less with one's steps than another") {
    float sways[2] = {}, bobs[2] = {};
    for (int steady : {0, 1}) {
        PlayerCrew crew(1);
        PlayingMember& me = crew.Host();
        crew.Run(1);
        me.Do([&] {
            SettingsManager::Instance()->GetSettings().reduceCameraMotion = steady;
            SettingsManager::Instance()->SaveSettings();
            CHECK(PlayerOptions::Current().ReduceCameraMotion == (steady == 1));
        });
        me.Stand({-30, 0, 5}, {-10, 1.6f, 5});
        crew.Run(1);
        me.Hold(Key::W), me.Hold(Key::LeftShift);
        crew.Run(0.8);
        float left = 100, right = -100, low = 100, high = -100;
        for (int frame = 0; frame < 60; ++frame) {
            crew.Frame();
            Vector3 eye = me.Do([] {
                const Transform& body = Player::Local()->transform;
                return body.ToLocalPoint(Player::Local()->GetCamera()->transform.Position());
            });
            left = Min(left, eye.x), right = Max(right, eye.x), low = Min(low, eye.y),
            high = Max(high, eye.y);
        }
        sways[steady] = right - left, bobs[steady] = high - low;
        MESSAGE(std::string(steady ? "steady" : "as it comes"), ": ", sways[steady] * 100,
                " cm to the sides, ", bobs[steady] * 100, " cm up and down");
    }
    CHECK(sways[1] + bobs[1] < 0.7f * (sways[0] + bobs[0]));
}
