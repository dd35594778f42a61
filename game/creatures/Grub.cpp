/*
 * The server lights a fuse once the grub is no longer dormant, and the synced end time lets each
 * peer work out how agitated to show it. When the time is up, ServerBurst sends the burst to the
 * peers, waits while they play the swelling, then knocks the holder over and destroys the object.
 * On the server, _bursting stops the fuse and the chatter.
 */
#include "game/creatures/Grub.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "game/audio/BotMotorLoop.h"
#include "game/creatures/GrubAnimator.h"
#include "game/day/GamePause.h"
#include "game/effects/HitEffectsManager.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/services/Achievements.h"

COMPONENT_CLASS(Grub) {
    FIELDS(grubAnimator, burstEffect, pulseLoop, chargeLoop, chatterSound, burstSound, chatterGapMin,
           chatterGapMax, fuseSeconds, agitationOverFuse, burstSeconds, burstCurve, holderRagdollSeconds,
           holderImpulse, holderUpwardBias);
    RPC(RpcBurst);
}

void Grub::OnServerStart() {
    Super::OnServerStart();
    _chatterIn = NextChatterGap();
}

void Grub::OnServerReload() { Destroy(gameObject); }

// Max keeps the range valid when the longest gap is set below the shortest: with 3 and 2, it is 3
// to 3.
float Grub::NextChatterGap() const { return Dice().Float(chatterGapMin, Max(chatterGapMin, chatterGapMax)); }

// The object can disappear before this peer has shown its last moment.
void Grub::OnClientStop() {
    Super::OnClientStop();
    if (_bursting) LandBurst();
}

void Grub::OnPocketRefused() { Tips::Explain("Tip_PocketCreature"); }

void Grub::Update() {
    Super::Update();
    if (IsServer() && !_bursting) {
        ServerTickFuse();
        UpdateChatter();
    }
    DriveAgitation();
}

void Grub::ServerTickFuse() {
    // Zero means unlit. Lit at 100 with a fuse of 22 seconds, it ends at 122, and dormancy is not
    // checked again after that.
    if (fuseEndsAt > 0) {
        if (GameTime::Now() >= fuseEndsAt) StartRoutine(ServerBurst());
    } else if (!IsDormant()) {
        fuseEndsAt = GameTime::Now() + double(fuseSeconds);
    }
}

void Grub::UpdateChatter() {
    if (!chatterSound || (_chatterIn -= Time::Delta()) > 0) return;
    _chatterIn = NextChatterGap();
    SoundFX::PlayNetworkedAttached(chatterSound, gameObject);
}

void Grub::DriveAgitation() {
    float activity = 0;
    if (fuseEndsAt > 0) {
        // With 5.5 of 22 seconds left, this is 0.25, so the curve is read at 0.75.
        float left = float(fuseEndsAt - GameTime::Now()) / fuseSeconds;
        activity = Clamp01(agitationOverFuse.Evaluate(Clamp01(1 - left)));
    }
    if (grubAnimator) grubAnimator->agitation = activity;
    if (pulseLoop) pulseLoop->Drive(activity, !_bursting);
}

// The end

Routine Grub::ServerBurst() {
    _bursting = true;
    Send<&Grub::RpcBurst>(transform.Position());
    // As long as PlayBurst takes, so that the object is still there while the peers show it
    // swelling.
    co_await Seconds{burstSeconds};
    RagdollHolder();
    Destroy(gameObject);
}

void Grub::RagdollHolder() {
    // Read first, because the next line takes the grub away from its holder.
    Player* player = holder ? holder->GetPlayer() : nullptr;
    ServerTakeFromHolder();
    if (!player) return;
    Vector3 place = transform.Position(), way = player->WorldPosition() - place;
    way.y = 0;
    // Within a centimetre of the player there is no usable direction, so the push goes backwards.
    way = way.Length() > 0.01f ? way.Normalized() : -player->transform.Forward();
    // Normalized again, so the upward share tilts the push without making it stronger than
    // holderImpulse.
    way = (way + Vector3(0, holderUpwardBias, 0)).Normalized();
    player->ServerRagdoll(holderRagdollSeconds, way * holderImpulse, place);
    if (player->playerController) Achievements::ServerGrant(player->playerController->steamId, "HOT_POTATO");
}

void Grub::RpcBurst(Vector3 where) {
    _bursting = true;
    _burstFrom = where;
    StartRoutine(PlayBurst());
}

Routine Grub::PlayBurst() {
    // With burstSeconds at 0 the loop is skipped, and so is the division by it.
    for (float t = 0; t < burstSeconds; t += Time::Delta()) {
        float swollen = burstCurve.Evaluate(t / burstSeconds);
        if (grubAnimator) grubAnimator->Explode = swollen;
        if (chargeLoop) chargeLoop->Drive(swollen, true);
        co_await NextFrame{};
    }
    LandBurst();
}

void Grub::LandBurst() {
    // Both PlayBurst and OnClientStop can lead here; only the first call gets through.
    if (std::exchange(_burstLanded, true)) return;
    if (chargeLoop) chargeLoop->Drive(0, false);
    SoundFX::PlayAt(burstSound, _burstFrom);
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->Play(burstEffect.Get(), _burstFrom, Vector3::Up());
    for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>(true)) renderer->SetEnabled(false);
}
