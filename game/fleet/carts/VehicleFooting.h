// Shows everybody a player where they really stand on a vehicle, or on a tower on wheels. The player's pose and the
// vehicle's reach other peers with different delays; without this, the player would trail metres behind a fast cart.
#pragma once

#include "engine/math/Vector.h"
#include "engine/net/NetworkComponent.h"

class PlayerCharacter;

class VehicleFooting : public NetworkComponent {
    COMPONENT(VehicleFooting, NetworkComponent);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void TellWhereIStand();
    void StandThere();
    void CmdStand(uint32_t vehicleNetId, Vector3 place);
    void RpcStand(uint32_t vehicleNetId, Vector3 place);

    Ref<PlayerCharacter> _character;
    double _nextTold = 0, _heard = -1; // real time

    // As the other peers know it
    uint32_t _vehicleNetId = 0;
    Vector3 _place, _shownPlace; // relative to the vehicle
    float _share = 0;            // of the way from their synchronised place to the one on the vehicle
};
