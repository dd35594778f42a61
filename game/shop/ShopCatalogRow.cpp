#include "game/shop/ShopCatalogRow.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/controls/Button.h"
#include "game/notices/Tips.h"

COMPONENT_CLASS(ShopCatalogRow) {
    FIELDS(newBadge, popInDuration, popOutDuration, popInSpin, idlePulseScale, idlePulseDuration,
           idleRockAngle);
}

void ShopCatalogRow::Awake() {
    button->refused.Add(this, [] { Tips::Explain("Tip_OpensWithOrder"); }); // while it is closed
}

static void PlaceBadge(GameObject& badge, float scale, float angle) {
    badge.transform.SetLocalScale(Vector3::One() * scale);
    badge.transform.SetLocalRotation(Quaternion::Euler(0, 0, angle));
}

void ShopCatalogRow::SetNew(bool isNew) {
    if (!newBadge || std::exchange(_shown, isNew) == isNew) return;
    CancelTweens(*newBadge);
    newBadge->SetActive(true);
    if (isNew)
        StartTween(*newBadge, popInDuration,
                   [this](float share) { PlaceBadge(*newBadge, share, popInSpin * (1 - share)); },
                   {.ease = Ease::OutBack, .done = [this] { Idle(); }});
    else
        StartTween(*newBadge, popOutDuration, [this](float share) { PlaceBadge(*newBadge, 1 - share, 0); },
                   {.ease = Ease::InBack, .done = [this] { newBadge->SetActive(false); }});
}

void ShopCatalogRow::Idle() {
    StartTween(*newBadge, idlePulseDuration,
               [this](float share) {
                   PlaceBadge(*newBadge, Lerp(1, idlePulseScale, share),
                              Lerp(-idleRockAngle, idleRockAngle, share));
               },
               {.ease = Ease::InOutSine, .pingPong = true});
}
