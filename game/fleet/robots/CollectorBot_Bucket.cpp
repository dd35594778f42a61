// The bucket on the robot's arms.
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

void CollectorBot::ServerTakeBucket(Bucket& bucket) {
    SERVER_ONLY();
    if (bucket.holder || &bucket == _bucket.Get() || !RobotCargo::TryClaim(bucket, *this)) return;
    ServerReleaseBucket(true);
    _bucket = &bucket;
    _carriedBucketNetId = bucket.NetId();
    RobotCargo::ClearAbandoned(bucket);
    RobotCargo::SetCarried(bucket, *this);
    bucket.ServerGiveToHost();
    if (auto* body = bucket.gameObject.Get<Rigidbody>()) body->SetKinematic(true);
    _bucketBlend.Begin(bucket.transform, bucketAttachDuration);
}

void CollectorBot::HoldBucket() {
    if (!_bucket || !bucketCarryPoint) return;
    if (_bucket->holder) return ServerReleaseBucket(false); // a player has it now
    _bucketBlend.Hold(_bucket->transform, bucketCarryPoint->transform);
}

void CollectorBot::ServerReleaseBucket(bool restorePhysics) {
    SERVER_ONLY();
    Ref<Bucket> bucket = std::exchange(_bucket, nullptr);
    _carriedBucketNetId = 0;
    if (!bucket) return;
    RobotCargo::Release(*bucket, *this);
    RobotCargo::ClearCarried(*bucket, *this);
    auto* body = bucket->gameObject.Get<Rigidbody>();
    if (!restorePhysics || bucket->holder || !body) return;
    body->SetKinematic(false);
    body->SetVelocity({});
    body->SetAngularVelocity({});
}
