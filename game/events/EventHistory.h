// What the server remembers about a world's events: when each one last ran, what is due next, and what the crew has
// sold. It is saved with the world.
#pragma once

#include "game/words/ResourceType.h"

#include <string>
#include <string_view>
#include <vector>

struct EventOccurrenceEntry {
    std::string eventId;
    int lastDay = 0, occurrences = 0; // days count from 1
    RECORD(EventOccurrenceEntry);
};

struct EventHistorySaveData {
    std::vector<EventOccurrenceEntry> entries;
    float rhythmCredit = 0; // grows each day; a day with random events costs 1
    int rhythmAccruedDay = 0, rhythmSpentDay = 0;
    std::vector<std::string> heatBag; // the last one comes next
    std::string lastHeatEventId;
    std::vector<std::string> heatBagDealt; // since the bag was filled
    std::vector<std::string> soldResources;
    RECORD(EventHistorySaveData);
};

namespace EventHistory {

constexpr int NeverRan = -100000;

void Record(const std::string& eventId, int day);
int LastDay(std::string_view eventId); // NeverRan if it never did
int OccurrencesOf(std::string_view eventId);

void RecordSold(ResourceType type);
const std::vector<ResourceType>& SoldResources(); // in the order in which they were first sold

// The rhythm of days with and without random events. Each call only counts once a day.
void AccrueRhythm(int day, float share);
void SpendRhythm(int day);

// The director's own notes: the credit and the heat bag.
EventHistorySaveData& Current();

void Reset();
EventHistorySaveData GetSaveData();
void LoadSaveData(const EventHistorySaveData* data); // null: an empty history
}
