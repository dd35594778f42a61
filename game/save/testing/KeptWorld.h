// Worlds that tests keep on disk.
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/save/SaveFile.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/session/testing/SessionCrew.h"

struct KeptFiles {
    TemporaryFolder folder{"worlds"};
    KeptFiles() { CrewMember::hostFolder = folder.path; }
    ~KeptFiles() { CrewMember::hostFolder.clear(); }
};

// Returns whether it was written to disk.
template <class Member>
bool Save(Crew<Member>& crew) {
    crew.Host().Do([] { SaveManager::Instance()->SaveCheckpoint(); });
    crew.RunUntil([&] { return !crew.Host().Do([] { return SaveManager::Instance()->IsSaving(); }); }, 30);
    return crew.Host().Do([] { return SaveManager::Instance()->HasSaved(); });
}

inline std::string ReadWorld(SessionMember& host) {
    return host.Do([] { return SaveFile::Current().Read(SaveSlots::WorldPath(0), 0).json; });
}
