// Lets everybody see a player stand where he stands on a vehicle, or on a tower on wheels. His pose and the vehicle's reach the others with
// delays of their own: without this he would trail metres behind a fast cart.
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

    // As the others know it
    uint32_t _vehicleNetId = 0;
    Vector3 _place, _shownPlace; // seen from the vehicle
    float _share = 0;            // of the way from where he would be seen to where he stands
};
