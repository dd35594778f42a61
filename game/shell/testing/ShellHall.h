// One peer with the facility's egg and its shell, for tests and benchmarks of the shell itself.
#pragma once

#include "engine/math/Random.h"
#include "engine/objects/Scene.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/testing/ShellContent.h"

struct ShellHall {
    TestContent content = OnlyTheShell();
    Peer peer;
    Peer::Scope scope{peer};
    EggShellManager* shell = nullptr;
    Random random{1};

    explicit ShellHall(bool realTime = false) : peer({.contentFolder = content.path, .realTime = realTime}) {
        Scenes::Load("Facility");
        shell = GameObject::Find<EggShellManager>();
    }
    void Settle() {
        do peer.Frame(0.02);
        while (!shell->IsInitialized() || shell->MeshesSettling());
    }
    std::vector<int> ActiveIds() const {
        std::vector<int> ids;
        shell->CollectActiveChunkIds(ids);
        return ids;
    }
    // One hit in three loosens pieces that are small enough; the others split them.
    void Hit() {
        std::vector<int> ids = ActiveIds();
        shell->NetworkRequestSplit(ids[size_t(random.Int(0, int(ids.size())))], random.Float(0, 1.5f));
    }
    void Wait(Routine routine) {
        RoutineHandle running = shell->StartRoutine(std::move(routine));
        while (running.IsRunning()) peer.Frame(0.02);
    }
};
