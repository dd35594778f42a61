/*
 * Measures what the wall of screens costs beside the player's own picture, and aims for at most 10
 * percent. It times the main camera once and then each feed, and weighs both by how often they are
 * drawn in a second.
 */
#include "engine/objects/GameObject.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "engine/testing/Bench.h"
#include "game/cameras/CctvFeed.h"
#include "game/cameras/CctvWall.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/services/TimelapseRender.h"

// The share of drawing time that goes into the feeds while a player looks at the wall, at 60 frames a second or as many
// as this machine can draw.
static void Wall(benchmark::State& state) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Stand({28.4f, 0, 7.7f}, {31.2f, 2, 7.7f});
    double share = 0;
    for (auto _ : state)
        host.Do([&] {
            Graphics::Open();
            RenderTexture screen(1280, 720);
            // Reading the picture back makes the measured time include the drawing itself.
            double usual = UsualTime(9, [&] { Camera::Main()->Render(screen), screen.Read(); });
            auto& wall = *GameObject::Find<CctvWall>();
            double feeds = 0;
            auto all = GameObject::FindAll<CctvFeed>();
            for (CctvFeed* feed : all) {
                // Gives each feed a target to draw into, without waiting for the wall to do so.
                feed->Setup(wall.resolution, wall.textureProperty, wall.screenMaterialIndex, wall.blank);
                feeds += UsualTime(5, [&] {
                    TimelapseRender::Render(&feed->GetCamera(), feed->Target());
                    feed->Target()->Read();
                });
            }
            double feed = feeds / double(all.size()), perSecond = std::min(60.0, 1000 / usual);
            Remark(fmt::format("{:.1f} ms for a feed, {:.1f} ms for the player's picture", feed, usual));
            // With 1 ms for a feed, 5 ms for the picture and 2 feeds a second, this is 2 * 1 / (60
            // * 5), or 0.67 percent.
            share = double(wall.rendersPerSecond) * feed / (perSecond * usual) * 100;
            Graphics::Close();
        });
    AimForAtMost(state, share, 10, "%");
}
BENCHMARK(Wall)->Name("the share of drawing time that the wall of screens takes")->Iterations(1);
