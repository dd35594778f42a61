// Everything buried in one terrain. All peers lay out the same deposits from a seed, and each checks for itself which
// of them have been reached by digging. The server creates their objects and frees them.
//
//     Hidden → Exposed    air has come near: its object is in the wall
//     Exposed → Freed     half dug out, struck loose, or pulled out by hand
//     Freed → Collected   the object goes its own way, and the deposit never comes back
//
//     DepositField.cpp            what happens to them
//     DepositField_Placement.cpp  where they are
//     DepositField_Server.cpp     their objects
#pragma once

#include "engine/math/Random.h"
#include "engine/objects/Routine.h"
#include "game/deposits/Deposit.h"
#include "game/deposits/IDepositHost.h"
#include "game/deposits/TerrainDepositType.h"

#include <memory>
#include <optional>
#include <span>
#include <string>

class DepositField {
public:
    struct Settings {
        int seed = 42;
        float globalMinDistance = 0.5f; // between the bounding spheres of any two
        int maxAttemptsPerDeposit = 30;
        float burialMargin = 0.15f, burialSpacing = 0.35f; // untouched flesh around, and between its test points
        float revealOffset = 0.35f;                        // how close air must be for a deposit to show
        float sampleSpacing = 0.12f;
        int maxSamplesPerCheck = 4096;
        float sampleClearance = 0.35f;                     // extra distance between deposits in open pockets
        float freeThreshold = 0.5f, grabThreshold = 0.25f; // shares of the surface that are exposed
        float freedForce = 3;
        float freedDigStrength = 1, placeDigStrength = 1;
        int placeMinesPerFrame = 4;
        bool debugLog = true;
        RECORD(Settings);
    };
    using Types = std::vector<std::shared_ptr<TerrainDepositType>>;
    struct Source {
        std::shared_ptr<TerrainDepositType> type;
        int region = 0; // one of the host's
    };
    struct FixedPlacement {
        std::shared_ptr<TerrainDepositType> type;
        Vector3 localPosition;
        float scale = 1;
    };

    // The deposits' ids start at `idOffset`.
    DepositField(IDepositHost& host, int idOffset, std::string logName);
    ~DepositField();
    DepositField(const DepositField&) = delete;

    static DepositField* Owner(int depositId); // null if it belongs to no field

    void Generate(const Settings& settings, std::span<const Source> sources,
                  std::span<const FixedPlacement> fixed = {});
    const std::vector<Deposit>& Deposits() const { return _deposits; }
    const Types& AllTypes() const { return _types; }

    // After the terrain has changed. Edits are processed in the next Update, once everything that led to them is done.
    void OnTerraformApplied(Vector3 localPoint, float editRadius);
    void RecheckExposed() { _recheckExposed = true; }
    void Update();
    void CheckAllDeposits(); // at once

    // All of these return false if the deposit isn't in a suitable state.
    bool ServerFreeForGrab(int depositId);
    bool Dislodge(int depositId);
    bool IsDepositExposed(int depositId) const { return ExposedAt(depositId).has_value(); }
    std::optional<Vector3> ExposedAt(int depositId) const; // in world space; empty unless it is exposed
    void OnDepositCollected(int depositId);
    void OnDepositFreedClient(int depositId);

    // For saves and joiners: positions in the list
    std::vector<int> GetRemovedDepositIndices() const;
    void MarkDepositsRemoved(std::span<const int> indices);
    void ResetDepositStates();

    std::vector<CarvePrimitive> PocketsNear(Vector3 localCentre, float localRadius) const; // 0: all
    Routine ServerCarvePockets();

private:
    // Placement
    struct Request {
        int typeIndex, order;
        float scale, size;
    };
    static Quaternion RotationOf(int depositId);
    bool BuildShape(Deposit& deposit) const; // false if its type has none
    bool IsBuried(const Deposit& deposit) const;
    bool Overlaps(Vector3 place, float radius, bool pocketed) const;
    void PlaceFixed(const FixedPlacement& fixed);
    std::vector<Request> MakeRequests(size_t typeCount, Random& random) const;
    bool TrySample(const Request& request, int region, Random& random, Vector3& place, float& depth,
                   bool& volumeExists) const;
    // False if no place at all suits the type
    bool PlaceAtRandom(const Request& request, int region, Random& random);
    void ReportShapeless(const TerrainDepositType& type);

    // States
    Deposit* Find(int depositId);
    const TerrainDepositType& KindOf(const Deposit& deposit) const {
        return *_types[size_t(deposit.typeIndex)];
    }
    float AirShare(const std::vector<Vector3>& points) const;
    void Check(Deposit& deposit);
    void Free(Deposit& deposit, bool byForce, const std::string& how);
    void Tell(const Deposit& deposit, const std::string& what) const;

    // Their objects, on the server
    void ServerSpawn(Deposit& deposit);
    void ServerDespawn(Deposit& deposit);
    void ServerSetGrabbable(Deposit& deposit, bool grabbable);
    void ServerOpenHole(const Deposit& deposit);
    void ServerRelease(Deposit& deposit, bool byForce);

    IDepositHost& _host;
    const int _idOffset;
    const std::string _logName;
    Settings _settings;
    std::vector<Deposit> _deposits;
    Types _types;
    std::vector<const TerrainDepositType*> _reportedShapeless;

    struct Edit {
        Vector3 point;
        float radius;
    };
    std::vector<Edit> _edits;
    bool _recheckExposed = false;
    std::vector<int> _removedBefore; // reported to a client before it has placed its deposits
};
