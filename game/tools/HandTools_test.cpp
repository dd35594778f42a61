// Tools for one kind of work each.
#include "engine/effects/CameraShaker.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/physics/BoxCollider.h"
#include "engine/ui/canvas/UiText.h"
#include "game/effects/HitEffectsManager.h"
#include "game/facility/DoorNail.h"
#include "game/notices/HudPromptRow.h"
#include "game/notices/TipPanel.h"
#include "game/notices/Tips.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/testing/TakePicture.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/tools/Chisel.h"
#include "game/tools/Hammer.h"
#include "game/tools/Shovel.h"
#include "game/tools/ToolStrike.h"
#include "game/tools/testing/AtTheEgg.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

template <class Kind>
static bool TellsWorker(AtTheEgg<Kind>& at, const std::string& tip) {
    return at.worker.Do([&] { return GameObject::Find<TipPanel>()->label->Id() == tip; });
}

TEST_CASE("a chisel peels loose shell, even with the strike that breaks it") {
    AtTheEgg<Chisel> at("Chisel");
    auto film = [&](const std::string& name) {
        for (int i = 0; i < 5; ++i) {
            at.crew.Run(0.06);
            TakePicture(at.crew, at.worker, fmt::format("{}-own-{}", name, i));
            Vector3 place = at.worker.Body()->WorldPosition();
            TakePicture(at.crew, at.host, fmt::format("{}-friend-{}", name, i),
                        place + Vector3{-1.9f, 1.6f, -1}, place + Vector3{0, 1.4f, 0.6f});
        }
    };
    at.host.Do([&] { at.Tool(at.host).ServerSetDurabilityFraction(0); }); // one strike is left
    CrackShell(at.crew, at.host);
    REQUIRE(LooseShell(at.worker).size() == 1);
    at.host.Do([&] {
        int chunk = LooseShell(at.host)[0];
        float resistance = GameObject::Find<EggShellManager>()->PeelableChunk(chunk)->PeelResistance();
        GameObject::Find<EggShellSync>()->RequestPeelHit(chunk, resistance - 0.5f, nullptr);
    });
    const GameObject* crack = at.worker.Do([&] {
        Tips::Show("Tip_GameSaves");
        return HitEffectsManager::Instance()->PlayDecal(Assets::LoadTemplate("Effects/ShellCracks"),
                                                        at.target, {0, 0, -1});
    });
    at.worker.HoldButton();
    film("chisel");
    at.crew.RunUntil([&] { return LooseShell(at.host).empty() && LooseShell(at.worker).empty(); }, 5);
    CHECK(!at.Hands(at.worker).itemHolder->IsHoldingItem());
    CHECK_FALSE(crack->IsActive()); // it disappeared with the piece

    // Both see its pieces, and its holder is told what to do, whatever else there is to say.
    for (PlayingMember* member : {&at.worker, &at.host})
        CHECK(member->Do([] {
            return std::ranges::any_of(GameObject::FindAll<ParticleSystem>(), [](const ParticleSystem* each) {
                return each->gameObject.name == "Broken" && each->IsAlive();
            });
        }));
    at.crew.RunUntil([&] { return TellsWorker(at, "Tip_ToolBroke"); }, 2);
}

TEST_CASE("pieces that have come off don't stop a tool, not even a whole heap of them") {
    AtTheEgg<Chisel> at("Chisel");
    at.host.Do([&] {
        for (int i = 0; i < 200; ++i) {
            GameObject& piece = GameObject::Create("Piece");
            piece.transform.SetPosition(at.target - Vector3{0, 0, 0.2f + 0.002f * float(i)});
            piece.Add<BoxCollider>().SetBox({}, {0.3f, 0.3f, 0.3f});
            piece.Add<ResourcePickup>();
        }
        RaycastHit hit;
        Ray view{at.target - Vector3{0, 0, 1}, {0, 0, 1}};
        REQUIRE(ToolStrike::TryCastHit(view, 0.05f, 2, at.Tool(at.host), nullptr, hit));
        CHECK(hit.collider->gameObject.Get<EggShellChunk>());
    });
}

TEST_CASE("every blow lands, however slow the machine") {
    for (double frame : {0.02, 0.11, 1.0 / 7}) {
        AtTheEgg<Shovel> at("Shovel");
        OpenTheEgg(at.crew, at.host);
        at.crew.frameSeconds = frame;
        constexpr int Blows = 4;
        int before = at.Tool(at.worker).Durability();
        for (int i = 0; i < Blows; ++i) {
            at.worker.HoldButton();
            at.crew.Run(0.3);
            at.worker.HoldButton("leftButton", false);
            at.crew.Run(1.2);
        }
        int landed = before - at.Tool(at.worker).Durability();
        CHECK_MESSAGE(landed == Blows, frame << " s a frame: " << landed << " of " << Blows);
    }
}

TEST_CASE("a tool is where its blow lands, at that moment") {
    AtTheEgg<Shovel> at("Shovel");
    OpenTheEgg(at.crew, at.host);
    at.crew.frameSeconds = 1.0 / 60;
    auto reach = [&] {
        Vector3 blade = at.Tool(at.worker).transform.ToWorldPoint({0, 0, 0.88f});
        return Distance(blade, Camera::Viewer()->transform.Position());
    };
    float atBlow = 0, least = 9, most = 0;
    at.worker.Do([&] {
        HeldItem::LocalEffectiveUse().AddStatic(&at, [&](HeldItem&, bool, Vector3) { atBlow = reach(); });
    });
    at.worker.HoldButton();
    for (int frame = 0; frame < 30; ++frame) {
        at.crew.Frame();
        float now = at.worker.Do(reach);
        least = Min(least, now), most = Max(most, now);
    }
    CHECK(atBlow > Lerp(least, most, 0.6f));
}

TEST_CASE("players who hold the button keep digging, even close to the rim of a hole in the shell") {
    AtTheEgg<Shovel> at("Shovel");
    OpenTheEgg(at.crew, at.host);
    auto meetsShell = [&](float radius) {
        return at.worker.Do([&] {
            RaycastHit hit;
            return ToolStrike::TryGetAimHit(at.Tool(at.worker), radius, 3, hit) &&
                   hit.collider->gameObject.Get<EggShellChunk>();
        });
    };
    at.crew.Run(0.5);
    constexpr float Blade = 0.05f, Sight = 0.02f;
    for (Vector3 aim = at.target; !meetsShell(Blade); aim.y += 0.01f) {
        at.worker.LookAt(aim);
        at.crew.Run(0.1);
    }
    REQUIRE_FALSE(meetsShell(Sight));
    int before = at.Tool(at.worker).Durability();
    at.worker.HoldButton();
    at.crew.Run(4);
    CHECK(before - at.Tool(at.worker).Durability() >= 4);
}

TEST_CASE("players at a wall see their tool as they would anywhere else, in front of the wall") {
    AtTheEgg<Shovel> at("Shovel");
    constexpr Vector3 Blade{0, 0, 0.88f}, End{0, 0, -0.38f};
    Vector3 feet = at.worker.Body()->WorldPosition() - Vector3{0, 0, 3};
    at.worker.Do([] { CameraShaker::SwitchAll(false); });
    for (float pitch : {0, 40}) {
        auto seen = [&](Vector3 part) {
            return at.worker.Do([&] {
                const Camera& eye = *Camera::Viewer();
                const Shovel& tool = at.Tool(at.worker);
                auto [position, scale] = tool.holder->SeenFrom(eye.transform.Position());
                return eye.transform.ToLocalPoint(position + tool.transform.Rotation() * part * scale);
            });
        };
        at.worker.Stand(feet,
                        feet + Vector3{0, 1.65f, 0} + Quaternion::Euler(pitch, 0, 0) * Vector3{0, 0, 2});
        at.crew.Run(1);
        Vector3 blade = seen(Blade), end = seen(End);
        for (float distance : {0.9f, 0.5f}) {
            INFO("looking down by " << pitch << " degrees, " << distance << " m before a wall");
            GameObject& wall = at.worker.Do([&] {
                GameObject& wall = GameObject::Create("Wall");
                wall.transform.SetPosition(feet + Vector3{0, 1, distance + 0.5f});
                wall.Add<BoxCollider>().SetBox({}, {4, 4, 1});
                return std::ref(wall);
            });
            at.crew.Run(1);
            CHECK(Angle(seen(Blade), blade) < 4);
            CHECK(Angle(seen(End), end) < 4);
            CHECK((Quaternion::Euler(pitch, 0, 0) * seen(Blade)).z < distance);
            at.worker.Do([&] { Destroy(wall); });
        }
    }
}

TEST_CASE("clicking quickly strikes as often as holding the button") {
    AtTheEgg<Shovel> at("Shovel");
    at.crew.frameSeconds = 0.11;
    auto strikes = [&] { return at.worker.Do([&] { return at.Tool(at.worker).IsSwinging(); }); };
    auto blows = [&](auto&& press) {
        int blows = 0;
        for (int frame = 0; frame < 40; ++frame) {
            bool before = strikes();
            if (frame % 2 == 0) press();
            at.crew.Frame();
            blows += !before && strikes();
        }
        at.worker.HoldButton("leftButton", false);
        at.crew.Run(1.5);
        return blows;
    };
    int held = blows([&] { at.worker.HoldButton(); });
    CHECK(held >= 4);
    CHECK(blows([&] { at.worker.Click(); }) >= held);
}

TEST_CASE("players who work on shell or flesh with the wrong tool are told, whatever else there is to say") {
    struct Case {
        const char *tool, *answer;
        bool atFlesh;
    };
    for (auto [tool, answer, atFlesh] : {Case{"Pickaxe", "Tip_WrongTool", true},
                                         {"Maddock", "Tip_WrongTool", true},
                                         {"Chisel", "Tip_ChiselNeedsFlashing", true},
                                         {"Shovel", "Tip_WrongTool", false}}) {
        AtTheEgg<HeldItem> at(tool);
        if (atFlesh) OpenTheEgg(at.crew, at.host);
        at.worker.Do([] { Tips::Show("Tip_GameSaves"); });
        at.worker.HoldButton();
        at.crew.RunUntil([&] { return TellsWorker(at, answer); }, 6);
    }
}

TEST_CASE("players whose hammer misses a nail are told about nails, and elsewhere about bolts") {
    AtTheEgg<Hammer> at("Hammer");
    auto answer = [&](const char* button, Vector3 from, Vector3 to, const char* id = "archive-door") {
        auto [feet, place] = at.worker.Do([&] {
            const Transform& door = GameObject::FindById(id)->transform;
            return std::pair(door.ToWorldPoint(from), door.ToWorldPoint(to));
        });
        at.worker.Stand(feet, place);
        at.crew.Run(16); // nobody is told the same thing at every blow
        at.worker.Click(button);
        at.crew.Run(2);
        return LastTip(at.worker);
    };
    const Vector3 feet{0.1f, 0, 1.6f}, board{0.4f, 1.05f, 0.3f}, betweenBoards{0, 1.17f, 0};
    CHECK(answer("leftButton", feet, board) == "Tip_AimAtNail");
    CHECK(answer("leftButton", {0, 0, 4}, {0, 0, 5}) == "Tip_HammerBolts");
    CHECK(answer("leftButton", feet, betweenBoards, "tunnel-boards") == "Tip_AimAtNail");
    CHECK(answer("leftButton", {0, 0, 4}, {0, 0, 5}) == "Tip_HammerBolts");
    CHECK(answer("rightButton", feet, board) == "Tip_AimAtNail");

    auto offers = [&](const char* key) {
        return at.worker.Do([&] {
            return std::ranges::any_of(GameObject::FindAll<HudPromptRow>(), [&](const HudPromptRow* row) {
                return row->text->text->ends_with("  " + LocalizationManager::Get(key));
            });
        });
    };
    CHECK(offers("Prompt_Loosen"));
    CHECK_FALSE(offers("Prompt_PullNail"));
    at.worker.LookAt(at.worker.Do([] {
        return GameObject::FindById("archive-door")->GetInChildren<DoorNail>()->transform.Position();
    }));
    at.crew.Run(0.6);
    TakePicture(at.crew, at.worker, "hammer-at-nail");
    CHECK(offers("Prompt_PullNail"));
    CHECK_FALSE(offers("Prompt_Loosen"));
}

TEST_CASE("players who have dug as far as they can reach are soon told to step closer") {
    AtTheEgg<Shovel> at("Shovel");
    OpenTheEgg(at.crew, at.host);
    at.worker.HoldButton();
    double workedAt = at.crew.Now();
    int durability = 0;
    auto isTold = [&] {
        if (std::exchange(durability, at.Tool(at.worker).Durability()) != durability)
            workedAt = at.crew.Now();
        return TellsWorker(at, "Info_OutOfReach");
    };
    at.crew.RunUntil(isTold, 20);
    CHECK(at.crew.Now() - workedAt > 2); // not for a single blow
    CHECK(at.crew.Now() - workedAt < 4);
}
