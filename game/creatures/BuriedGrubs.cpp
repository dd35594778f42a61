#include "game/creatures/BuriedGrubs.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/creatures/Grub.h"
#include "game/deposits/TerrainDepositManager.h"

COMPONENT_CLASS(BuriedGrubs) {}

void BuriedGrubs::Start() {
    _egg = gameObject.Get<TerrainDepositManager>();
    if (_egg) StartRoutine(Begin());
}

Routine BuriedGrubs::Begin() {
    co_await Until{[this] { return _egg->IsInitialized(); }};
    if (!NetworkServer::IsActive()) co_return;
    for (size_t i = 0; i < _egg->Deposits().size(); ++i) {
        const FreedDeposit* kind = _egg->KindOf(_egg->Deposits()[i]).freedDepositPrefab.Get();
        if (const auto* grub = dynamic_cast<const Grub*>(kind)) StartRoutine(Chatter(i, *grub));
    }
}

// For as long as the egg exists, as the flesh can close over a grub again
Routine BuriedGrubs::Chatter(size_t deposit, const Grub& kind) {
    for (;;) {
        co_await Seconds{double(kind.NextChatterGap())};
        const Deposit& grub = _egg->Deposits()[deposit];
        if (grub.state == DepositState::Hidden)
            SoundFX::PlayNetworkedAt(kind.ChatterSound(), _egg->ToWorld(grub));
    }
}
