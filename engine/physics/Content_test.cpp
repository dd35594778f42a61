/*
 * Reads a jointed object from JSON, instantiates it and checks that values, references and scaled
 * bounds arrive, then runs the simulation to see that the joint holds.
 */
#include "engine/objects/TreeReader.h"
#include "engine/physics/Testing.h"
#include "engine/physics/joints/ConfigurableJoint.h"

#include <doctest/doctest.h>

TEST_CASE("bodies, colliders and joints can be written in content") {
    SmallWorld world;
    TreeReader reader(true);
    std::unique_ptr<GameObject> flail(&reader.Read(Json::Parse(R"({
        "id": "handle", "scale": 2,
        "components": {
            "Rigidbody": {"mass": 3, "isKinematic": true, "freezeRotation": [1, 0, 1]},
            "CapsuleCollider": {"radius": 0.1, "height": 1, "axis": 2, "friction": 0, "frictionCombine": "Minimum"},
            "MeshCollider": {"mesh": {"box": [1, 2, 1]}, "convex": true, "isTrigger": true}
        },
        "children": [{
            "name": "Head", "position": [0, 0, 1],
            "components": {
                "SphereCollider": {"radius": 0.2, "center": [0, 0, 0.1]},
                "ConfigurableJoint": {
                    "connected": "#handle", "zMotion": "Limited", "linearLimit": 0.3,
                    "drive": {"spring": 20, "damper": 1}
                }
            }
        }]
    })")));
    reader.Finish();

    GameObject& copy = Instantiate(*flail);
    auto& body = *copy.Get<Rigidbody>();
    auto& joint = *copy.GetInChildren<ConfigurableJoint>();
    CHECK(body.IsKinematic());
    CHECK(body.mass == 3);
    CHECK(joint.connected == &body);
    CHECK(joint.drive.spring == 20);
    // Height 1 at scale 2 is 2 along z, so it ends at 1 with its round end of 0.2 included.
    CHECK(copy.Get<CapsuleCollider>()->GetBounds().max.z == doctest::Approx(1));
    CHECK(copy.Get<MeshCollider>()->GetBounds().max.y == doctest::Approx(4));
    // The object that was read answers too: without a cooked shape, an inactive collider takes its
    // bounds from the mesh.
    CHECK(flail->Get<MeshCollider>()->GetBounds().max.y == doctest::Approx(4));
    Collider& head = *copy.GetInChildren<SphereCollider>();
    // The head's content names no Rigidbody, so this also shows that the joint brought one;
    // otherwise the head would belong to the handle's body.
    CHECK(head.Body() == joint.gameObject.Get<Rigidbody>());
    // At scale 2 that is 2 for the position, 0.2 for the centre and 0.4 for the radius.
    CHECK(head.GetBounds().max.z == doctest::Approx(2.6));
    world.Run(2);
    CHECK(head.GetBounds().Center().z < 2.9f);
    CHECK(head.GetBounds().Center().y > -1);
}
