#include "engine/net/SyncCollection.h"

#include "engine/data/Wire.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"

#include <ctime>

SyncCollection::SyncCollection(NetworkComponent& component)
    : _component(component), _index(uint8_t(component._collections.size())) {
    if (_index == 64) throw std::logic_error("a component has more than 64 synchronised collections");
    component._collections.push_back(this);
}

SyncCollection::~SyncCollection() = default;

void SyncCollection::Log(SyncChange change, const std::function<void(WireWriter&)>& writeDetails) {
    if (_reading) return;
    NetworkIdentity* identity = _component._identity;
    if (identity && identity->_spawned && !NetworkServer::IsActive())
        throw std::logic_error("only the server changes a synchronised collection");

    // Written in any case, because anything too long to send has to fail here.
    WireWriter writer;
    writer.Byte(uint8_t(change));
    WriteNames(writer, [&] { writeDetails(writer); });
    if (!identity || !identity->_tracked) return;
    _log.insert(_log.end(), writer.bytes.begin(), writer.bytes.end());
    ++_changes;
    _component._changedCollections |= 1ull << _index;
    identity->NoteChange();
}

void SyncCollection::WriteNames(WireWriter& writer, const std::function<void()>& write) {
    NetworkIdentity::WriteNames(writer, _component, write, [this] { SendAgain(); });
}

void SyncCollection::WriteContents(WireWriter& writer) {
    WriteNames(writer, [&] { WriteAll(writer); });
}

void SyncCollection::WriteChanges(WireWriter& writer) {
    writer.VarUint(_changes);
    writer.Raw(_log);
    ForgetChanges();
}

void SyncCollection::ForgetChanges() {
    _changes = 0;
    _log.clear();
}

// The time this thread has worked, which doesn't advance while a busy machine keeps it waiting.
static double ProcessorSeconds() {
    timespec spent{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &spent);
    return double(spent.tv_sec) + double(spent.tv_nsec) * 1e-9;
}

// Listeners are told about each change, and can go through the whole list for it: a modified server could
// send enough of them to keep its clients busy for hours.
void SyncCollection::ReadChanges(WireReader& reader) {
    constexpr double Longest = 1;
    double begin = ProcessorSeconds();
    for (uint64_t count = reader.VarUint(); count > 0; --count) {
        auto change = SyncChange(reader.Byte());
        if (change > SyncChange::Clear) throw WireError("an unknown change to a collection");
        if (ProcessorSeconds() - begin > Longest) throw WireError("too many changes to a collection");
        _reading = true;
        try {
            ReadChange(change, reader);
        } catch (...) {
            _reading = false;
            throw;
        }
        _reading = false;
        CheckSize();
    }
}

void SyncCollection::CheckSize() const {
    if (Size() > MostItems) throw WireError("a collection with more items than any world has");
}

void SyncCollection::WriteIndex(WireWriter& writer, size_t index) { writer.VarUint(index); }

size_t SyncCollection::ReadIndex(WireReader& reader, size_t size) {
    uint64_t index = reader.VarUint();
    if (index >= size) throw WireError("an index is past the end of a list");
    return index;
}
