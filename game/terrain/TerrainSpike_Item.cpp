#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/Connection.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/input/ControlGlyphs.h"
#include "game/notices/Tips.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/ItemAttribute.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainSpike.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

// The nearest thing in front of the camera, except for the spike itself, if it is flesh
std::optional<RaycastHit> TerrainSpike::AimedAtTerrain() const {
    const Camera* eye = Camera::Main();
    if (!eye) return {};
    auto isOther = [&](const RaycastHit& hit) { return !hit.collider->transform.IsUnder(transform); };
    RaycastHit nearest;
    if (!Physics::Raycast(eye->transform.Position(), eye->transform.Forward(), nearest, _embedReach, ~0u,
                          Physics::Triggers::Ignore, isOther) ||
        !nearest.collider->gameObject.GetInParents<EggTerrainSync>())
        return {};
    return nearest;
}

bool TerrainSpike::HasActionTarget() const { return holder && IsOwner() && !_embedded && AimedAtTerrain(); }

void TerrainSpike::OnUseStart() {
    if (_embedded || !holder || !IsOwner()) return;
    std::optional<RaycastHit> wall = AimedAtTerrain();
    if (!wall) return Tips::Explain("Tip_TerrainSpike");
    struct Release { // even if the drop fails
        bool& flag;
        ~Release() { flag = false; }
    } release{_releasingIntoWall = true};
    holder->Drop();
    Send<&TerrainSpike::CmdEmbed>(wall->point, wall->normal);
}

void TerrainSpike::CmdEmbed(Connection& sender, Vector3 point, Vector3 normal) {
    if (ClientHands::Reach(sender, point, _embedReach)) ServerEmbed(point, normal);
}

void TerrainSpike::OnPickUp() {
    if (IsServer()) ServerComeLoose();
}

void TerrainSpike::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_DriveSpike"));
}

void TerrainSpike::GetItemAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetItemAttributes(attributes);
    attributes.push_back(
        ItemAttribute::Text("Attr_ShoreRadius", LocalizedFormat::Meters(_protectRadius, "0.#")));
}

void TerrainSpike::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    lines.push_back(LocalizationManager::Get("Item_Stat_ShoreRadius", {_protectRadius}));
}

// Saves: the pose is the item's.

HeldItem::SaveData TerrainSpike::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    if (!_embedded) return data;
    Vector3 normal = _embedNormal;
    data["embedded"] = "1";
    data["nx"] = fmt::format("{}", normal.x);
    data["ny"] = fmt::format("{}", normal.y);
    data["nz"] = fmt::format("{}", normal.z);
    return data;
}

void TerrainSpike::ApplyItemSaveData(const SaveData& data) {
    Super::ApplyItemSaveData(data);
    auto text = [&](const char* key) {
        auto found = data.find(key);
        return found != data.end() ? found->second : std::string();
    };
    if (text("embedded") != "1") return;
    auto x = Parse<float>(text("nx")), y = Parse<float>(text("ny")), z = Parse<float>(text("nz"));
    if (!x || !y || !z)
        return LogError("[TerrainSpike] Saved embed normal missing or unreadable, restoring as loose item.");
    Vector3 normal{*x, *y, *z};
    if (!(normal.SqrLength() >= 1e-4f))
        return LogError("[TerrainSpike] Saved embed normal is zero, restoring as loose item.");
    _embedNormal = normal.Normalized();
    _embedPos = transform.Position();
    _embedRot = transform.Rotation();
    _embedded = true;
}
