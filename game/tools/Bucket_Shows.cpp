#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/MeshRenderer.h"
#include "game/economy/ResourceData.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/input/ControlGlyphs.h"
#include "game/pickups/ResourcePickup.h"
#include "game/tools/Bucket.h"
#include "game/words/LocalizationManager.h"

const BucketContents* Bucket::LookOf(ResourceType type) const {
    auto look = std::ranges::find(contents, type, &BucketContents::type);
    return look == contents.end() ? nullptr : &*look;
}

void Bucket::ShowContents() {
    if (!fillLayer) return;
    const BucketContents* look = _lockedType ? LookOf(*LockedType()) : nullptr;
    fillLayer->mesh = look ? look->mesh : nullptr;
    if (look) fillLayer->materials = {look->material};
}

// Pieces that are still flying aren't in it yet.
void Bucket::ShowFill() {
    std::erase_if(_incoming, [](const Incoming& each) { return !each.piece; });
    int units = Clamp(_units, 0, maxUnits);
    for (const Incoming& each : _incoming) units -= each.units;
    float fill = maxUnits < 1 ? 0 : Clamp01(float(units) / float(maxUnits));
    if (!fillLayer || !_lockedType) return;
    _shownFill = MoveTowards(_shownFill, fill, fillLerpSpeed * Time::Delta());
    fillLayer->transform.SetLocalPosition(Lerp(emptyPosition, fullPosition, _shownFill));
    fillLayer->transform.SetLocalScale(Lerp(emptyScale, fullScale, _shownFill));
}

void Bucket::PlayCollectEffect(ResourceType type) {
    const BucketContents* look = LookOf(type);
    if (collectParticles && look) {
        collectParticles->color = look->color;
        collectParticles->Play();
    }
    if (const ResourceData* data = ResourceData::Find(type))
        SoundFX::PlayAttached(data->collectSound, transform);
}

HoverOutlineTarget* Bucket::GetActionPreview() const {
    ResourcePickup* pickup = FindBestPickup(collectRange).pickup;
    return pickup ? pickup->gameObject.GetInParents<HoverOutlineTarget>() : nullptr;
}

// Descriptions and prompts

std::shared_ptr<Sprite> Bucket::GetIcon() const {
    if (IsFull() || fillIcons.empty()) return icon;
    return fillIcons[size_t(CeilToInt(Fill() * float(fillIcons.size() - 1)))];
}

void Bucket::AddContentsRows(std::vector<ItemAttribute>& attributes) const {
    attributes.push_back(ItemAttribute::Text(
        "Attr_Contents", LocalizationManager::Get(_lockedType ? ResourceTypeNames::NameKey(*LockedType())
                                                              : "Attr_Contents_Empty")));
    attributes.push_back(ItemAttribute::Meter("Attr_Fill", _units, maxUnits));
}

void Bucket::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    AddContentsRows(attributes);
}

void Bucket::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    AddContentsRows(attributes);
}

void Bucket::GetActionPrompts(std::vector<std::string>& prompts) const {
    if (!IsFull()) prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Collect"));
}

void Bucket::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    lines.push_back(LocalizationManager::Get("Item_Stat_CapacityUnits", {maxUnits}));
}
