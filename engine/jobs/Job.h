// Work on a worker thread, in three forms:
//
//     Job packing([&] { text = Pack(values); });        // the main thread waits ...
//     packing.Wait();
//
//     co_await Until{[&] { return packing.IsDone(); }}; // ... or asks each frame ...
//     if (packing.Failed()) LogError("packing failed: {}", packing.Error());
//
//     RunInBackground(*this, [pixels] { return EncodeJpeg(pixels); },  // ... or is called back
//                     [this](std::string* picture) { if (picture) Keep(std::move(*picture)); });
//
// Work must not touch game objects: it gets its own copy of what it needs, or data that the main thread
// leaves alone until the end.
//
// When a peer runs on a virtual clock, work counts as done from the next frame on, however long it takes: the
// main thread waits for it. So a test has the same result every time.
#pragma once

#include "engine/jobs/Answers.h"
#include "engine/jobs/Workers.h"

#include <optional>
#include <string>

// A job ends before its handle does: the handle's destructor waits. So work can use locals and fields that
// were declared before the job.
class Job {
public:
    Job() = default; // nothing to do, and done
    explicit Job(std::function<void()> work);
    Job(Job&&) = default;
    Job& operator=(Job&& other);
    ~Job();

    void Wait(); // throws what the work threw
    bool IsDone() const;

    // Once it is done.
    bool Failed() const { return _work && _work->error; }
    std::string Error() const;

private:
    std::shared_ptr<BackgroundWork> _work;
    int64_t _startFrame = 0;
};

// `work` runs on a worker, then `answer` gets its result on the main thread, in a later frame. If the work
// failed, the error is logged and the answer gets null. If the owner is gone, there is no answer.
template <class Work, class Result = std::invoke_result_t<Work>>
void RunInBackground(const Component& owner, Work work,
                     std::type_identity_t<std::function<void(Result*)>> answer) {
    auto result = std::make_shared<std::optional<Result>>();
    auto job = std::make_shared<Job>([result, work = std::move(work)]() mutable { result->emplace(work()); });
    ExpectAnswer(
        &owner, [job] { return job->IsDone(); },
        [job, result, answer = std::move(answer)] {
            if (job->Failed()) LogError("[Job] background work failed: {}", job->Error());
            answer(*result ? &**result : nullptr);
        });
}
