// A body that one player moves, seen by the host and by another player.
#include "engine/animation/NetworkAnimator.h"

#include "engine/animation/Animator.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/testing/Crew.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"

#include <doctest/doctest.h>

TEST_CASE("an owner's parameters move the body on all peers, even those that join later") {
    TestContent content{{"Prefabs/Player", R"({"components": {"NetworkIdentity": {"loose": true}}})"},
                        {"Prefabs/Body", R"({"components": {"NetworkIdentity": {"loose": true}}, "children": [
            {"name": "Model", "components": {"NetworkAnimator": {}, "Animator": {"controller": {
                "parameters": {"Speed": 0, "Sitting": false, "Wave": "trigger"},
                "states": {"Still": {}, "Waving": {}},
                "transitions": [{"to": "Waving", "when": {"Wave": true}}]}}}}]})"}};
    Crew<> crew{1, content.path};
    CrewMember &host = crew.Host(), &owner = crew.Join({.delay = 0.05}),
               &watcher = crew.Join({.delay = 0.05});
    crew.RunUntil([&] { return owner.InWorld() && watcher.InWorld(); }, 10);
    host.Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Body"))); });
    crew.Run(0.5);
    // Each peer has its own copy of the body, so the search runs inside that member's Do. A plain
    // return would copy the Animator, hence std::ref.
    auto body = [](CrewMember& member) {
        return member.Do([] { return std::ref(*GameObject::Find<Animator>()); });
    };
    // The state is compared as well, since a trigger shows only in the transition it causes.
    auto shows = [&](CrewMember& member, float speed, bool sits, const char* state) {
        return member.Do([&] {
            Animator& animator = body(member);
            return Abs(animator.GetFloat("Speed") - speed) < 0.01f && animator.GetBool("Sitting") == sits &&
                   animator.State() == state;
        });
    };

    // Without an owner, the server's parameters count.
    host.Do([&] { body(host).get().SetFloat("Speed", 0.3f); });
    crew.Run(1);
    CHECK(shows(watcher, 0.3f, false, "Still"));

    // The identity sits on the body's root while the animator is on its child, so the owner is set
    // through Identity().
    host.Do([&] {
        NetworkServer::SetOwner(GameObject::Find<NetworkAnimator>()->Identity().gameObject,
                                NetworkServer::FindConnection(1));
    });
    // The owner has to learn of this first: until then MovesHere is false there and its Update
    // sends nothing.
    crew.Run(0.5);
    owner.Do([&] {
        Animator& animator = body(owner);
        animator.SetFloat("Speed", 1), animator.SetBool("Sitting", true),
            GameObject::Find<NetworkAnimator>()->SetTrigger("Wave");
    });
    // With an owner, MovesHere is false on the host, so this 0.1 isn't sent and Follow writes the
    // owner's 1 over it.
    host.Do([&] { body(host).get().SetFloat("Speed", 0.1f); }); // no longer its own
    crew.Run(1);
    for (CrewMember* member : {&host, &owner, &watcher}) CHECK(shows(*member, 1, true, "Waving"));

    // A joiner gets Speed and Sitting from the synced resting values. Triggers aren't part of
    // those: Update skips them and they are sent once, when set.
    CrewMember& late = crew.Join({.delay = 0.05});
    crew.RunUntil([&] { return late.InWorld(); }, 10);
    crew.Run(0.5);
    CHECK(shows(late, 1, true, "Still")); // it missed the wave
}
