#include "engine/jobs/Job.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

Job::Job(std::function<void()> work) : _work(std::make_shared<BackgroundWork>(std::move(work))) {
    if (Peer::CurrentOrNone()) _startFrame = Time::FrameNumber();
    BackgroundWork::Enqueue(_work);
}

Job& Job::operator=(Job&& other) {
    if (_work) _work->Finish();
    _work = std::move(other._work);
    _startFrame = other._startFrame;
    return *this;
}

Job::~Job() {
    if (_work) _work->Finish();
}

void Job::Wait() {
    if (!_work) return;
    _work->Finish();
    if (_work->error) std::rethrow_exception(_work->error);
}

bool Job::IsDone() const {
    if (!_work) return true;
    const Peer* peer = Peer::CurrentOrNone();
    bool isLater = !peer || peer->options.realTime ? _work->IsDone() : Time::FrameNumber() != _startFrame;
    if (!isLater) return false;
    _work->Finish();
    return true;
}

std::string Job::Error() const {
    if (!Failed()) return "";
    try {
        std::rethrow_exception(_work->error);
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "an error of unknown type";
    }
}
