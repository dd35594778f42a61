// One part of a saved world, registered by its owner. SaveOrder.h lists all parts and says when each has its turn.
//
//     static std::optional<CoatSaveData> Capture(); // on the server; empty: the member is left out
//     static void Restore(const CoatSaveData* data); // null: as in a new world
//     static SavePart s_coats(SaveMember::coats, &Capture, &Restore);
//
// A large part must not hold up the game: its Capture returns a Later, whose work runs on another thread and must not
// touch the world. Its Restore can be a routine that takes several frames and reports its progress from 0 to 1.
#pragma once

#include "engine/objects/Routine.h"
#include "game/save/SaveOrder.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

class Json;

class SavePart {
public:
    using Progress = std::function<void(float)>;
    template <class Record>
    using Later = std::function<Record()>;

    template <class Record>
    SavePart(SaveMember member, std::optional<Record> (*capture)(), void (*restore)(const Record*))
        : SavePart(member, CaptureBy<Record>(capture), RestoreAtOnce(restore), &Read<Record>) {}

    template <class Record>
    SavePart(SaveMember member, Later<Record> (*capture)(), void (*restore)(const Record*))
        : SavePart(member, CaptureLater(capture), RestoreAtOnce(restore), &Read<Record>) {}

    template <class Record>
    SavePart(SaveMember member, Later<Record> (*capture)(),
             Routine (*restore)(std::shared_ptr<const Record>, Progress))
        : SavePart(
              member, CaptureLater(capture),
              [restore](std::shared_ptr<const void> data, Progress progress) -> Routine {
                  co_await restore(std::static_pointer_cast<const Record>(data), progress);
              },
              &Read<Record>) {}

    // For managers with GetSaveData and LoadSaveData:
    //     static SavePart s_save(SaveMember::coats, &CoatWardrobeManager::Instance);
    // Without the member, LoadSaveData gets what new worlds begin with.
    template <class Manager, class Record = decltype(std::declval<Manager>().GetSaveData())>
    SavePart(SaveMember member, Manager* (*instance)(), Record atFirst = {})
        : SavePart(
              member, CaptureBy<Record>([instance]() -> std::optional<Record> {
                  if (const Manager* manager = instance()) return manager->GetSaveData();
                  return {};
              }),
              [instance, atFirst](std::shared_ptr<const void> data, Progress) -> Routine {
                  if (Manager* manager = instance())
                      manager->LoadSaveData(data ? *static_cast<const Record*>(data.get()) : atFirst);
                  co_return;
              },
              &Read<Record>) {}

    // A step of loading that happens between the members.
    SavePart(SaveMember step, void (*restore)())
        : SavePart(
              step, nullptr,
              [restore](std::shared_ptr<const void>, Progress) -> Routine {
                  restore();
                  co_return;
              },
              nullptr) {}

    static const SavePart* Of(SaveMember member); // null if nobody has registered it

    // Returns the member's JSON, and can be called on any thread. Empty if there is nothing to save.
    using WriteText = std::function<std::string()>;
    WriteText Capture() const { return _capture ? _capture() : nullptr; }
    Routine Restore(const Json* member, Progress progress) const; // throws JsonError
    void ReadStrictly(const Json& member) const; // like loading, but unknown names are errors

private:
    using CaptureFunction = std::function<WriteText()>;
    using RestoreFunction = std::function<Routine(std::shared_ptr<const void>, Progress)>;
    using ReadFunction = std::shared_ptr<const void> (*)(const Json&, const JsonReadContext&);
    SavePart(SaveMember member, CaptureFunction capture, RestoreFunction restore, ReadFunction read);

    template <class Record>
    static CaptureFunction CaptureBy(std::function<std::optional<Record>()> capture) {
        return [capture]() -> WriteText {
            std::optional<Record> data = capture();
            if (!data) return nullptr;
            return [data = std::move(*data)] { return ToJson(data); };
        };
    }
    template <class Record>
    static CaptureFunction CaptureLater(Later<Record> (*capture)()) {
        return [capture]() -> WriteText {
            Later<Record> later = capture();
            if (!later) return nullptr;
            return [later = std::move(later)] { return ToJson(later()); };
        };
    }
    template <class Record>
    static RestoreFunction RestoreAtOnce(void (*restore)(const Record*)) {
        return [restore](std::shared_ptr<const void> data, Progress) -> Routine {
            restore(static_cast<const Record*>(data.get()));
            co_return;
        };
    }
    template <class Record>
    static std::shared_ptr<const void> Read(const Json& json, const JsonReadContext& context) {
        auto data = std::make_shared<Record>();
        TypeOf<Record>().ReadJson(json, data.get(), context);
        return data;
    }

    CaptureFunction _capture;
    RestoreFunction _restore;
    ReadFunction _read;
};
