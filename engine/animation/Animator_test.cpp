// A gate that opens, and a crew member who walks, reaches and looks.
#include "engine/animation/Animator.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace {

struct Stage {
    Peer peer{{}};
    Peer::Scope scope{peer};
    void Run(double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) peer.Frame(0.02);
    }
};

// Counts its animator's calls, and lets a test set goals.
class Witness : public Component, public AnimationListener {
    COMPONENT(Witness, Component);

public:
    int creaks = 0, poses = 0;
    std::function<void()> bend;
    void Creak() { ++creaks; }
    void OnAnimatorIK() override {
        if (bend) bend();
    }
    void OnAnimated() override { ++poses; }
};
COMPONENT_CLASS(Witness) { OPERATION(Creak); }

template <class T>
std::shared_ptr<T> Make(const char* json) {
    return LoadAsset(Json::Parse(json), static_cast<const T*>(nullptr));
}

constexpr const char* Gate = R"({
  "parameters": {"Open": "trigger", "Pace": 1},
  "states": {"Closed": {}, "Opening": {"speedBy": "Pace", "clip": {
    "length": 2, "keys": [{"at": 0, "turn": {"Frame/Leaf": [0, 0, 0]}}, {"at": 2, "turn": {"Frame/Leaf": [0, 90, 0]}}],
    "events": [{"at": 0, "call": "Creak"}, {"at": 1, "call": "Creak"}]}}},
  "transitions": [{"from": "Closed", "to": "Opening", "when": {"Open": true}, "over": 0.1}]})";
}

TEST_CASE("a gate opens once when told to, and can be reset") {
    Stage stage;
    GameObject& gate = GameObject::Create("Gate");
    GameObject& leaf = GameObject::Create("Leaf", &GameObject::Create("Frame", &gate.transform).transform);
    leaf.transform.SetLocalPose({1, 0, 0}, Quaternion::Euler(0, 10, 0)); // ajar
    Witness& witness = gate.Add<Witness>();
    Animator& animator = gate.Add<Animator>();
    animator.controller = Make<AnimatorController>(Gate);
    auto angle = [&] { return leaf.transform.EulerAngles().y; };

    stage.Run(1);
    CHECK(animator.State() == "Closed");
    CHECK(angle() == doctest::Approx(10));

    animator.SetTrigger("Open");
    animator.SetFloat("Colour", 3); // a parameter it lacks
    stage.Run(0.02);
    CHECK(animator.State() == "Opening");
    CHECK(animator.IsInTransition());
    CHECK(!animator.GetBool("Open")); // used up by the transition
    stage.Run(1.02);
    CHECK(angle() == doctest::Approx(55).epsilon(0.05));
    CHECK(animator.NormalizedTime() == doctest::Approx(0.51));
    CHECK(witness.creaks == 2);
    stage.Run(1.5);
    CHECK(animator.NormalizedTime() == 1);
    CHECK(angle() == doctest::Approx(100));
    CHECK(witness.creaks == 2);
    CHECK(leaf.transform.LocalPosition() == Vector3(1, 0, 0));

    animator.Rebind();
    CHECK(angle() == doctest::Approx(10));
    CHECK(animator.State() == "Closed");

    animator.Play("Opening", 0.5f);
    animator.Advance(0);
    CHECK(angle() == doctest::Approx(55).epsilon(0.01));
    animator.Sample(*animator.controller->layers[0].states[1].motion.clip, 2);
    CHECK(angle() == doctest::Approx(100));
}

TEST_CASE("a layer moves its parts only while it has something to show") {
    Stage stage;
    GameObject& body = GameObject::Create("Body");
    Transform& leg = GameObject::Create("Leg", &body.transform).transform;
    Transform& arm = GameObject::Create("Arm", &body.transform).transform;
    Animator& animator = body.Add<Animator>();
    animator.controller = Make<AnimatorController>(R"({
      "parameters": {"Pace": 0, "Waves": false},
      "states": {"Walk": {"blend": ["Pace"], "motions": [
        {"at": 0, "clip": {"keys": [{"at": 0, "turn": {"Leg": [10, 0, 0], "Arm": [10, 0, 0]}}]}},
        {"at": 2, "clip": {"keys": [{"at": 0, "turn": {"Leg": [50, 0, 0], "Arm": [50, 0, 0]}}]}}]}},
      "layers": [{"parts": ["Arm", "Tail"], "states": {"Hangs": {}, "Waves": {"clip": {"keys": [{"at": 0, "turn": {"Leg": [90, 0, 0], "Arm": [80, 0, 0]}}]}}},
        "transitions": [{"to": "Waves", "when": {"Waves": true}}, {"to": "Hangs", "when": {"Waves": false}}]}]})");
    CHECK(animator.controller->layers[1].moves.back()); // the tail, which no clip moves
    auto angles = [&](float legs, float arms) {
        stage.Run(0.5);
        CHECK(leg.EulerAngles().x == doctest::Approx(legs).epsilon(0.002));
        CHECK(arm.EulerAngles().x == doctest::Approx(arms).epsilon(0.002));
    };
    angles(10, 10);
    animator.SetFloat("Pace", 1);
    angles(30, 30);
    animator.SetBool("Waves", true);
    angles(30, 80);
    CHECK(animator.State(1) == "Waves");
    animator.SetBool("Waves", false);
    angles(30, 30);
}

TEST_CASE("content that makes no sense is refused with a reason") {
    Stage stage;
    const char* wrong[] = {
        R"({"states": {"A": {"clip": {"length": 0}}}})",
        R"({"states": {"A": {"clip": {"keys": [{"at": 0.6}, {"at": 0.2}]}}}})",
        R"({"states": {"A": {}}, "transitions": [{"to": "B", "after": 1}]})",
        R"({"states": {"A": {}}, "transitions": [{"to": "A", "when": {"Open": true}}]})",
        R"({"states": {"A": {"blend": ["Speed"], "motions": []}}})",
        R"({"states": {"A": {}}, "transition": []})",
        R"({"states": {"A": {"clip": {"length": 1, "events": [{"at": 0, "cal": "Creak"}]}}}})"};
    for (const char* json : wrong) CHECK_THROWS_AS(Make<AnimatorController>(json), JsonError);
}

TEST_CASE("a mistake is reported for the file that contains it") {
    std::string folder = std::filesystem::temp_directory_path() / fmt::format("eggshift-slips-{}", getpid());
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "/Bones.json")
        << "[{\"bone\": \"Hips\", \"at\": [0, 1, 0]},\n{\"bone\": \"Tail\", \"off\": \"Hips\"}]";
    std::ofstream(folder + "/Dots.json") << "[\n{\"bone\": \"Hips\"}]";
    std::ofstream(folder + "/Walk.json") << R"({"gait": {"skeleton": "Bones"}})";
    std::ofstream(folder + "/Nod.json") << "{\"length\": 1,\n\n\"key\": []}";
    Peer peer{{.contentFolder = folder}};
    Peer::Scope scope(peer);
    std::pair<const char*, const char*> cases[] = {
        {R"("Walk")", "/Bones.json:2: a bone has no 'off'"},
        {R"({"gait": {"skeleton": "Dots"}})", "/Dots.json:2: three numbers are needed, [x, y, z]"},
        {R"({"like": "Nod", "length": 2})", "/Nod.json:3: a clip has no 'key'"}};
    for (auto [source, error] : cases)
        CHECK_THROWS_WITH(Make<AnimationClip>(source), (folder + error).c_str());
    std::filesystem::remove_all(folder);
}

namespace {
struct Body {
    GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Crew/Body"));
    Animator& animator = *object.Get<Animator>();
    Witness& witness = object.Add<Witness>();
    Transform& At(HumanBone bone) { return *animator.Bone(bone); }
};
}

TEST_CASE("feet on the ground stay where they are while the body walks over them") {
    struct {
        std::string name;
        float speed, x, y;
        Vector3 velocity;
    } gaits[] = {{"walk", 0.5f, 0, 1, {0, 0, 3.5f}},
                 {"run", 1, 0, 1, {0, 0, 6}},
                 {"to the right", 0.5f, 1, 0, {3.15f, 0, 0}},
                 {"backwards", 0.5f, 0, -1, {0, 0, -2.62f}}};
    for (auto& gait : gaits) {
        INFO(gait.name);
        Stage stage;
        Body walker;
        walker.animator.SetFloat("Speed", gait.speed);
        walker.animator.SetFloat("Move_X", gait.x), walker.animator.SetFloat("Move_Y", gait.y);

        walker.animator.Play("Ground"); // already under way

        // While a sole is flat on the ground, it must not move.
        float slid = 0, lowest = 1, highest = 0;
        int standing = 0;
        Vector3 last;
        for (int frame = 0; frame < 200; ++frame) {
            walker.object.transform.SetPosition(walker.object.transform.Position() + gait.velocity * 0.02f);
            stage.Run(0.02);
            Transform& foot = walker.At(HumanBone::LeftFoot);
            Vector3 ball = walker.At(HumanBone::LeftToes).Position();
            Vector3 heel = foot.ToWorldPoint({0, -0.09f, -0.06f});
            lowest = Min(lowest, Min(ball.y - 0.03f, heel.y)), highest = Max(highest, foot.Position().y);
            if (ball.y < 0.034f && heel.y < 0.02f) {
                if (last != Vector3()) slid = Max(slid, Distance(last, ball)), ++standing;
                last = ball;
            } else {
                last = {};
            }
        }
        CHECK(standing > 10);
        CHECK(slid < 0.012f);   // per frame, while the body moves by up to 0.12
        CHECK(lowest > -0.02f); // nothing sinks into the floor
        CHECK(highest > 0.15f);
    }
}

TEST_CASE("hands reach their goals, eyes follow theirs, and both begin where the animation is") {
    Stage stage;
    Body crew;
    crew.object.transform.SetPose({3, 0, 5}, Quaternion::Euler(0, 70, 0));
    stage.Run(0.1);
    auto world = [&](Vector3 local) { return crew.object.transform.ToWorldPoint(local); };
    Vector3 idle = crew.At(HumanBone::LeftHand).Position(), goal = world({0.25f, 1.3f, 0.4f});
    Quaternion turned = crew.object.transform.Rotation() * Quaternion::Euler(10, 20, -70);
    float foreArm = crew.At(HumanBone::RightHand).LocalPosition().Length();

    Vector3 found;
    crew.witness.bend = [&] {
        found = crew.animator.leftHand.position;
        crew.animator.rightHand = {goal, turned, 1, 1};
        crew.animator.look = {
            world({5, 1.6f, 0}), 1, 0.3f, 1, 0, 0.75f}; // hard to the right, but only halfway
    };
    stage.Run(0.02);
    CHECK(Distance(found, idle) < 0.01f);
    CHECK(Distance(crew.At(HumanBone::RightHand).Position(), goal) < 0.001f);
    CHECK(Angle(crew.At(HumanBone::RightHand).Rotation(), turned) < 0.1f);
    CHECK(crew.At(HumanBone::RightHand).LocalPosition().Length() == doctest::Approx(foreArm));
    CHECK(crew.witness.poses == 6);
    Vector3 gaze = crew.object.transform.ToLocalDirection(crew.At(HumanBone::Head).Forward());
    CHECK(Angle(gaze, Quaternion::Euler(0, 45, 0).Forward()) < 3);
    // The elbow points down and outward, never up.
    CHECK(crew.At(HumanBone::RightLowerArm).Position().y <
          Min(goal.y, crew.At(HumanBone::RightUpperArm).Position().y));

    // A copy of a moving body knows its rest.
    GameObject& copy = Instantiate(crew.object);
    copy.Get<Animator>()->Rebind();
    CHECK(Distance(copy.transform.ToLocalPoint(copy.Get<Animator>()->Bone(HumanBone::RightHand)->Position()),
                   {0.18f, 0.86f, 0}) < 0.001f);
    DestroyNow(copy);

    // Out of reach, the arm points there.
    goal = world({0.3f, 1.3f, 4});
    stage.Run(0.02);
    Vector3 shoulder = crew.At(HumanBone::RightUpperArm).Position();
    CHECK(Angle(crew.At(HumanBone::RightHand).Position() - shoulder, goal - shoulder) < 0.5f);
}
