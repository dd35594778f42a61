#include "game/deposits/BuriedTool.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/player/items/NetworkItemSync.h"

DESCRIBE_RECORD(BuriedTool::ToolEntry, prefab, weight)
COMPONENT_CLASS(BuriedTool) { FIELDS(tools, model, fitCollider, wearMin, wearMax); }

HeldItem* BuriedTool::PickTool(int depositId) const {
    constexpr uint32_t Salt = 0x7001c3a5; // saved worlds depend on it
    auto weight = [](const ToolEntry& entry) { return entry.prefab ? entry.weight : 0; };
    const ToolEntry* picked = PickByWeight(tools, float(Random(uint32_t(depositId) ^ Salt).Next()), weight);
    return picked ? picked->prefab.Get() : nullptr;
}

// The template's visible meshes, and the box around them in the template's space
static std::vector<MeshRenderer*> VisibleMeshes(const HeldItem& tool) {
    std::vector<MeshRenderer*> meshes = tool.gameObject.GetAllInChildren<MeshRenderer>(true);
    std::erase_if(meshes, [&](MeshRenderer* renderer) {
        bool isShown = renderer->IsEnabled() && renderer->mesh;
        for (const Transform* at = &renderer->transform; isShown && at; at = at->Parent())
            isShown = at->gameObject.IsActiveSelf();
        return !isShown;
    });
    return meshes;
}

static Bounds BoundsOf(const HeldItem& tool) {
    std::optional<Bounds> box;
    for (MeshRenderer* renderer : VisibleMeshes(tool)) {
        Bounds local = renderer->mesh->GetBounds();
        for (int corner = 0; corner < 8; ++corner) {
            Vector3 at{corner & 1 ? local.max.x : local.min.x, corner & 2 ? local.max.y : local.min.y,
                       corner & 4 ? local.max.z : local.min.z};
            Vector3 place = tool.transform.ToLocalPoint(renderer->transform.ToWorldPoint(at));
            if (!box) box = Bounds{place, place};
            box->Encapsulate(place);
        }
    }
    return box.value_or(Bounds());
}

// In whole steps, as the places of all deposits depend on it, and a tool can still change a little
void BuriedTool::GetDepositShape(int depositId, std::vector<CarvePrimitive>& into) const {
    constexpr float Step = 0.1f;
    const HeldItem* tool = PickTool(depositId);
    if (!tool) return;
    Vector3 size = BoundsOf(*tool).Size();
    auto fit = [](float length) { return float(std::max(CeilToInt(length / Step), 1)) * Step; };
    into.push_back({CarvePrimitiveType::Box, {}, {}, {fit(size.x), fit(size.y), fit(size.z)}});
}

void BuriedTool::OnServerStart() {
    Super::OnServerStart();
    BuildVisual();
}

void BuriedTool::OnClientStart() {
    Super::OnClientStart();
    BuildVisual();
}

void BuriedTool::BuildVisual() {
    if (_visual) return;
    _tool = PickTool(DepositId);
    if (!_tool)
        return LogError("BuriedTool on '{}' has no tool with a prefab and weight > 0.", gameObject.name);
    Bounds box = BoundsOf(*_tool);
    _visual = GameObject::Create("ToolVisual", &model->transform);
    _visual->transform.SetLocalPose(-box.Center(), {});
    const Transform& root = _tool->transform;
    for (MeshRenderer* source : VisibleMeshes(*_tool)) {
        GameObject& part = GameObject::Create(source->gameObject.name, &_visual->transform);
        part.SetLayer(gameObject.Layer());
        part.transform.SetLocalPose(root.ToLocalPoint(source->transform.Position()),
                                    root.Rotation().Inverse() * source->transform.Rotation());
        part.transform.SetLocalScale(source->transform.WorldScale());
        auto& copy = part.Add<MeshRenderer>();
        copy.mesh = source->mesh;
        copy.materials = source->materials;
    }
    fitCollider->SetBox({}, box.Size());
    if (auto* outline = gameObject.Get<HoverOutlineTarget>()) outline->RefreshRenderers();
}

void BuriedTool::ServerOnFreed(Vector3 outward, float force) {
    if (!_visual) return LogError("BuriedTool on '{}' was freed with no tool picked.", gameObject.name);
    if (holder) {
        StartRoutine(ServerSwapInHands());
        return;
    }
    HeldItem* tool = ServerSpawnTool();
    if (auto* body = tool->gameObject.Get<Rigidbody>(); body && !body->IsKinematic() && force > 0)
        body->SetVelocity(outward * force);
    Destroy(gameObject);
}

HeldItem* BuriedTool::ServerSpawnTool() {
    SERVER_ONLY(nullptr);
    Vector3 place = transform.ToWorldPoint(_visual->transform.LocalPosition());
    auto* tool = Instantiate(_tool->gameObject, place, transform.Rotation()).Get<HeldItem>();
    NetworkServer::Spawn(tool->gameObject);
    tool->ServerSetDurabilityFraction(Dice().Float(wearMin, wearMax));
    return tool;
}

Routine BuriedTool::ServerSwapInHands() {
    constexpr double UntilClientsHaveTheTool = 0.1;
    co_await NextFrame{};
    auto* hands = holder ? holder->gameObject.GetInParents<NetworkItemSync>() : nullptr;
    int slot = PlayerItemHolder::HotbarSlotCount - 1;
    while (hands && slot >= 0 && hands->ServerPocketItem(slot) != this) --slot;
    if (hands) hands->ServerTakeItem(this);
    HeldItem* tool = ServerSpawnTool();
    if (hands && slot < 0) hands->ServerGiveItem(tool);
    if (hands && slot >= 0) hands->ServerPutInPocket(tool, slot);
    for (auto* part : gameObject.GetAllInChildren<Component>())
        if (dynamic_cast<Renderer*>(part) || dynamic_cast<Collider*>(part)) part->SetEnabled(false);
    co_await Seconds{UntilClientsHaveTheTool};
    Destroy(gameObject);
}
