#include "game/fleet/drones/DepositDropPoint.h"

#include "engine/objects/Peer.h"

COMPONENT_CLASS(DepositDropPoint) {}

static PeerLocal<std::vector<DepositDropPoint*>> s_all;
const std::vector<DepositDropPoint*>& DepositDropPoint::All() { return *s_all; }
void DepositDropPoint::OnEnable() { s_all->push_back(this); }
void DepositDropPoint::OnDisable() { std::erase(*s_all, this); }
