// Components whose hooks do whatever comes to mind to the tree, for many frames.
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Routine.h"
#include "engine/objects/World.h"

#include <doctest/doctest.h>

namespace {

int s_living, s_wrongLine;
Random* s_random;

class Meddler : public Component {
    COMPONENT(Meddler, Component);

public:
    Meddler() { ++s_living; }
    ~Meddler() override {
        --s_living;
        Expect(!_wokeUp || _ended);
    }

    static void Meddle();

protected:
    void Awake() override {
        Expect(!_wokeUp);
        _wokeUp = true;
        Perhaps();
    }
    void OnEnable() override {
        Expect(_wokeUp && !_on && IsAlive());
        _on = true;
        Perhaps();
    }
    void Start() override {
        Expect(_on && !_started);
        _started = true;
        Perhaps();
    }
    void FixedUpdate() override { FrameHook(); }
    void Update() override { FrameHook(); }
    void LateUpdate() override { FrameHook(); }
    void OnDisable() override {
        Expect(_on);
        _on = false;
        Perhaps();
    }
    void OnDestroy() override {
        Expect(_wokeUp && !_on && !_ended && !IsAlive());
        _ended = true;
        Perhaps();
    }

private:
    static void Expect(bool truth, int line = __builtin_LINE()) {
        if (!truth && !s_wrongLine) s_wrongLine = line;
    }
    static void Perhaps() {
        if (s_random->Int(0, 6) == 0) Meddle();
    }
    void FrameHook() {
        Expect(_on && _started && IsAlive() && gameObject.IsActive());
        Perhaps();
    }
    Routine Wait() {
        co_await NextFrame{};
        Expect(IsAlive() && gameObject.IsActive());
        Perhaps();
        co_await Seconds{0.1};
        Expect(IsAlive() && gameObject.IsActive());
    }

    bool _wokeUp = false, _on = false, _started = false, _ended = false;
};
COMPONENT_CLASS(Meddler) {}

// Includes objects that were destroyed in the same frame, since code running in them can do things to them.
std::vector<GameObject*>& Known() {
    static std::vector<GameObject*> known;
    return known;
}

GameObject& Any() { return *Known()[size_t(s_random->Int(0, int(Known().size())))]; }

void Meddler::Meddle() {
    if (Peer::Current().IsQuitting()) {
        GameObject::Create("late").Add<Meddler>();
        return;
    }
    GameObject &one = Any(), &other = Any();
    switch (s_random->Int(0, 14)) {
    case 0: Known().push_back(&GameObject::Create("new", &one.transform)); break;
    case 1: Known().push_back(&GameObject::Create("new")); break;
    case 2: Destroy(one); break;
    case 3: DestroyNow(one); break;
    case 4: one.transform.SetParent(&other.transform, false); break;
    case 5: one.transform.SetParent(nullptr, false); break;
    case 6: one.SetActive(!one.IsActiveSelf()); break;
    case 7: one.Add<Meddler>(); break;
    case 8:
        if (auto* meddler = one.Get<Meddler>()) meddler->SetEnabled(!meddler->IsEnabled());
        break;
    case 9:
        if (s_living < 200) Known().push_back(&Instantiate(one, &other.transform));
        break;
    case 10:
        if (auto* meddler = one.Get<Meddler>(); meddler && one.IsActive() && meddler->IsAlive())
            meddler->StartRoutine(meddler->Wait());
        break;
    case 11: Destroy(one.Get<Meddler>()); break;
    case 12: one.transform.SetSiblingIndex(0); break;
    case 13: one.Persist(); break;
    }
}
}

// In the order in which a search through all scenes finds them, determined by walking there.
static std::vector<Meddler*> WalkTo(bool inactive) {
    std::vector<Meddler*> met;
    auto walk = [&](const Scene& scene) {
        for (Transform* root : scene.Roots())
            if (inactive || root->gameObject.IsActive())
                for (Meddler* meddler : root->gameObject.GetAllInChildren<Meddler>(inactive))
                    met.push_back(meddler);
    };
    for (const auto& scene : World::Current().scenes) walk(*scene);
    walk(World::Current().persistent);
    return met;
}

TEST_CASE("whatever hooks do to the tree, each component lives one proper life and is found in its place") {
    for (uint32_t seed = 1; seed <= 200; ++seed) {
        INFO("seed ", seed);
        Random random(seed);
        s_random = &random;
        {
            Peer peer{{}};
            Peer::Scope scope(peer);
            for (int frame = 0; frame < 40; ++frame) {
                // Whatever was destroyed in the previous frame is gone now.
                Known() = {&GameObject::Create("root")};
                for (Meddler* meddler : GameObject::FindAll<Meddler>(true))
                    Known().push_back(&meddler->gameObject);
                Known()[0]->Add<Meddler>();
                for (int i = 0; i < 5; ++i) peer.Run("meddling", nullptr, &Meddler::Meddle);
                for (bool inactive : {false, true})
                    REQUIRE(GameObject::FindAll<Meddler>(inactive) == WalkTo(inactive));
                peer.Frame(0.03);
            }
        }
        REQUIRE(s_living == 0);
        REQUIRE(s_wrongLine == 0); // the line where something was not as expected
    }
}
