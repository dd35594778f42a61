// Where deposits are. Any change here, even to the order of random draws, moves the deposits in all saved worlds.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/DepositField.h"
#include "game/deposits/FreedDeposit.h"
#include "game/terrain/DepositCarveShape.h"

#include <algorithm>
#include <tuple>

// The rotation follows from the id alone, so each call gives the same one and it needn't be
// stored. The squares of the four parts add up to (1 - u1) + u1 = 1, so the quaternion has unit
// length without normalizing.
Quaternion DepositField::RotationOf(int depositId) {
    Random random{uint32_t(depositId)};
    float u1 = float(random.Next()), u2 = float(random.Next()), u3 = float(random.Next());
    float a = Sqrt(1 - u1), b = Sqrt(u1);
    return {a * Sin(2 * Pi * u2), a * Cos(2 * Pi * u2), b * Sin(2 * Pi * u3), b * Cos(2 * Pi * u3)};
}

// Needs the deposit's id, type, position and scale, and fills in its shapes, pocket flag and
// bounding radius. When it returns false, those are left as they were.
bool DepositField::BuildShape(Deposit& deposit) const {
    const TerrainDepositType& type = KindOf(deposit);
    std::vector<CarvePrimitive> body;
    if (type.freedDepositPrefab) type.freedDepositPrefab->GetDepositShape(deposit.id, body);
    if (body.empty()) return false;
    // Only the x scale counts, so the prefab is taken to be scaled evenly. Abs keeps a mirrored
    // one from giving a negative size.
    float scale = Abs(type.freedDepositPrefab->transform.LocalScale().x) * deposit.scale;
    auto place = [&](float inflate) {
        return DepositCarveShape::Place(body, deposit.localPosition, RotationOf(deposit.id), scale, inflate);
    };
    deposit.shape = place(0);
    deposit.carve = place(type.freedDepositPrefab->CarvePadding());
    deposit.hasPocket = type.mineOnPlace;
    // The sphere's centre can be off the deposit's position. If it is 0.2 away with a radius of
    // 0.5, the bound is 0.7, so others can measure from localPosition.
    auto [centre, radius] = DepositCarveShape::BoundingSphere(deposit.carve);
    deposit.boundRadius = Distance(centre, deposit.localPosition) + radius;
    return true;
}

// Reported once per type, as PlaceAtRandom comes here again with each attempt.
void DepositField::ReportShapeless(const TerrainDepositType& type) {
    if (std::find(_reportedShapeless.begin(), _reportedShapeless.end(), &type) != _reportedShapeless.end())
        return;
    _reportedShapeless.push_back(&type);
    LogError("[{}] Deposit type '{}' ({}) has no shape", _logName, type.name,
             type.freedDepositPrefab ? type.freedDepositPrefab->gameObject.name : "no prefab");
}

bool DepositField::IsBuried(const Deposit& deposit) const {
    constexpr int MostPoints = 512;
    auto points =
        DepositCarveShape::SurfacePoints(deposit.Outside(), _settings.revealOffset + _settings.burialMargin,
                                         _settings.burialSpacing, MostPoints);
    // If there are no points at all, this counts as buried.
    return std::all_of(points.begin(), points.end(), [this](Vector3 p) { return _host.IsSolidUntouched(p); });
}

bool DepositField::Overlaps(Vector3 place, float radius, bool pocketed) const {
    return std::any_of(_deposits.begin(), _deposits.end(), [&](const Deposit& other) {
        float gap = _settings.globalMinDistance;
        if (pocketed || other.hasPocket) gap += _settings.revealOffset + _settings.sampleClearance;
        float limit = other.boundRadius + radius + gap;
        return (place - other.localPosition).SqrLength() < limit * limit;
    });
}

void DepositField::PlaceFixed(const FixedPlacement& fixed) {
    auto known = std::find(_types.begin(), _types.end(), fixed.type);
    // For a type not yet listed, the index is the list's present size, which is where push_back
    // puts it below. It has to be there before BuildShape looks it up.
    Deposit deposit{.id = _idOffset + int(_deposits.size()),
                    .typeIndex = int(known - _types.begin()),
                    .localPosition = fixed.localPosition,
                    .scale = Max(fixed.scale, 0.01f)};
    if (known == _types.end()) _types.push_back(fixed.type);
    if (!BuildShape(deposit)) return ReportShapeless(*fixed.type);
    auto complain = [&](const char* reason) {
        Vector3 p = fixed.localPosition;
        LogError("[{}] Special deposit '{}' at local ({:.2f}, {:.2f}, {:.2f}) is not {}", _logName,
                 fixed.type->name, p.x, p.y, p.z, reason);
    };
    // These only log. A badly placed special deposit is still added, whereas one without a shape
    // is not.
    if (!_host.IsSolidUntouched(fixed.localPosition))
        complain("inside solid terrain");
    else if (!IsBuried(deposit))
        complain("fully buried");
    _deposits.push_back(std::move(deposit));
}

// The largest come first, while there is room. Their sizes assume the ids that they would get in list order: rotations,
// and which tool a buried tool is, depend on the id that each deposit gets in the end.
std::vector<DepositField::Request> DepositField::MakeRequests(size_t typeCount, Random& random) const {
    std::vector<Request> requests;
    for (size_t i = 0; i < typeCount; ++i) {
        // A type that is null gets no requests but keeps its index, so type indices still match
        // the sources.
        for (int k = 0; _types[i] && k < _types[i]->count; ++k) {
            // One draw per request, whether or not the type has a shape. With scales from 0.8 to
            // 1.2, a draw of 0.25 gives 0.9.
            float scale =
                LerpUnclamped(_types[i]->minScale, _types[i]->maxScale, Clamp01(float(random.Next())));
            Deposit trial{.id = _idOffset + int(requests.size()), .typeIndex = int(i), .scale = scale};
            BuildShape(trial);
            requests.push_back({int(i), int(requests.size()), scale, trial.boundRadius});
        }
    }
    // Deposits with pockets come first, since false sorts before true, then larger ones. std::sort
    // may swap equals, so the request order settles ties and peers get the same list.
    std::sort(requests.begin(), requests.end(), [this](const Request& a, const Request& b) {
        auto rank = [this](const Request& request) {
            return std::tuple(!_types[size_t(request.typeIndex)]->mineOnPlace, -request.size, request.order);
        };
        return rank(a) < rank(b);
    });
    return requests;
}

// Draws points until the host allows one that also keeps clear of the others, judged by the
// estimated size. volumeExists tells a full region from one where no drawn point was allowed.
bool DepositField::TrySample(const Request& request, int region, Random& random, Vector3& place, float& depth,
                             bool& volumeExists) const {
    constexpr int Tries = 256;
    const TerrainDepositType& type = *_types[size_t(request.typeIndex)];
    volumeExists = false;
    for (int i = 0; i < Tries; ++i) {
        place = _host.RandomPoint(random, region);
        if (!_host.CandidateAllowed(type, place, depth)) continue;
        volumeExists = true;
        if (request.size <= 0 || !Overlaps(place, request.size, type.mineOnPlace)) return true;
    }
    return false;
}

// True doesn't mean that it was placed, so Generate compares the list's size before and after.
bool DepositField::PlaceAtRandom(const Request& request, int region, Random& random) {
    const TerrainDepositType& type = *_types[size_t(request.typeIndex)];
    for (int attempt = 0; attempt < _settings.maxAttemptsPerDeposit; ++attempt) {
        // The id is the next position in the list, so failed attempts leave no gaps.
        Deposit trial{
            .id = _idOffset + int(_deposits.size()), .typeIndex = request.typeIndex, .scale = request.scale};
        float depth = 0;
        bool volumeExists;
        // A later attempt is reached only after an earlier one found an allowed point, so by then
        // the region is known to suit the type.
        if (!TrySample(request, region, random, trial.localPosition, depth, volumeExists))
            return volumeExists || attempt > 0;
        // Going on with the remaining attempts uses up random draws. Leaving early would move the
        // deposits that follow.
        if (!BuildShape(trial)) {
            ReportShapeless(type);
            continue;
        }
        // Overlaps is asked again because the real radius, built with the final id, can differ
        // from the estimate.
        if (!IsBuried(trial) || !_host.PlacementSafe(type, depth, trial.boundRadius) ||
            Overlaps(trial.localPosition, trial.boundRadius, trial.hasPocket))
            continue;
        _deposits.push_back(std::move(trial));
        return true;
    }
    return _settings.maxAttemptsPerDeposit > 0;
}

void DepositField::Generate(const Settings& settings, std::span<const Source> sources,
                            std::span<const FixedPlacement> fixed) {
    _settings = settings;
    _deposits.clear();
    _types.clear();
    // The sources' types come first and in order, so a request's typeIndex also indexes `sources`.
    // Types known only from fixed placements follow them.
    for (const Source& source : sources) _types.push_back(source.type);
    // Fixed ones take the first ids, and the random ones then keep clear of them.
    for (const FixedPlacement& placement : fixed) PlaceFixed(placement);

    Random random{uint32_t(settings.seed)};
    std::vector<int> placed(sources.size());
    std::vector<bool> hasVolume(sources.size(), true);
    std::vector<Request> requests = MakeRequests(sources.size(), random);
    for (const Request& request : requests) {
        size_t type = size_t(request.typeIndex), before = _deposits.size();
        if (!PlaceAtRandom(request, sources[type].region, random)) hasVolume[type] = false;
        placed[type] += int(_deposits.size() - before);
    }
    for (size_t i = 0; i < sources.size(); ++i) {
        const TerrainDepositType* type = sources[i].type.get();
        if (!type || placed[i] >= type->count) continue;
        LogWarning("[{}] '{}': placed {} of {}, {}", _logName, type->name, placed[i], type->count,
                   placed[i] == 0 && !hasVolume[i] ? "no valid volume" : "out of room");
    }
    // Done last, because the indices are positions in the finished list. The exchange empties the
    // member, and the vector it returns lives until the call is over.
    MarkDepositsRemoved(std::exchange(_removedBefore, {}));
}
