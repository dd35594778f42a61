// Runs all benchmarks, or those whose names contain the given words, and prints each figure next to its target.
// Other programs, even on other virtual machines of the same host, can only make a figure worse. So
// benchmarks that miss their target are run again at the end, up to five times, and the best figure counts.
#include "engine/base/Log.h"
#include "engine/base/Memory.h"
#include "engine/testing/Bench.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <ctime>
#include <fmt/core.h>
#include <map>
#include <optional>
#include <string>
#include <vector>

void AimForTime(benchmark::State& state, double milliseconds) { state.counters["below_ms"] = milliseconds; }

void AimForAtLeast(benchmark::State& state, double figure, double target, const char* unit) {
    state.counters["figure"] = figure;
    state.counters["at_least"] = target;
    state.SetLabel(unit);
}

void AimForAtMost(benchmark::State& state, double figure, double target, const char* unit) {
    state.counters["figure"] = figure;
    state.counters["at_most"] = target;
    state.SetLabel(unit);
}

static std::vector<std::string> s_remarks;
void Remark(std::string line) { s_remarks.push_back(std::move(line)); }

double UsualTime(int times, const std::function<void()>& work, const std::function<void()>& before) {
    std::vector<double> all(static_cast<size_t>(times));
    for (double& time : all) {
        if (before) before();
        time = 1000 * Measure(work);
    }
    auto middle = all.begin() + times / 2;
    std::nth_element(all.begin(), middle, all.end());
    return *middle;
}

static double Milliseconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

double WorkDone() { return Milliseconds(CLOCK_PROCESS_CPUTIME_ID); }

double OwnWork(const std::function<void()>& work) {
    double start = Milliseconds(CLOCK_THREAD_CPUTIME_ID);
    work();
    return Milliseconds(CLOCK_THREAD_CPUTIME_ID) - start;
}

double Measure(const std::function<void()>& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

namespace {

// A pattern for this name alone. The benchmark's settings come after it.
std::string Exactly(const std::string& name) {
    std::string pattern = "^";
    for (char each : name)
        pattern += std::isalnum(static_cast<unsigned char>(each)) ? std::string(1, each) : ".";
    return pattern + "(/|$)";
}

// Why a run failed; empty if it didn't. Newer versions of the library have another name for it.
std::string ErrorOf(const auto& run) {
    if constexpr (requires { run.skip_message; })
        return run.skip_message;
    else
        return run.error_message;
}

// Four significant digits.
std::string Figure(double value) { return fmt::format("{:.4g}", value); }

class TargetReporter : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override {
        if (!HasMeasured()) fmt::print("{:<74} {:>16} {:>18}\n", "", "measured", "target");
        return true;
    }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) Report(run);
        for (const std::string& remark : std::exchange(s_remarks, {})) fmt::print("    {}\n", remark);
        std::fflush(stdout);
    }

    bool HasMeasured() const { return !_figures.empty(); }

    // Those that missed their targets, by name.
    std::vector<std::string> Missed() const {
        std::vector<std::string> names;
        for (const auto& [name, figures] : _figures)
            if (!figures.IsMet()) names.push_back(name);
        return names;
    }

private:
    struct Figures {
        std::vector<double> all;
        std::optional<double> most, least;

        bool IsMet() const {
            return !all.empty() && !(most && std::ranges::min(all) > *most) &&
                   !(least && std::ranges::max(all) < *least);
        }
    };

    void Report(const Run& run) {
        const std::string& name = run.run_name.function_name;
        Figures& figures = _figures[name];
        if (std::string error = ErrorOf(run); !error.empty()) {
            figures.all.clear();
            return fmt::print("{:<74} {}\n", name, error);
        }
        auto counter = [&](const char* key) {
            auto found = run.counters.find(key);
            return found == run.counters.end() ? std::nullopt : std::optional(double(found->second));
        };
        const double milliseconds = run.real_accumulated_time / double(run.iterations) * 1000;
        const bool isTime = !counter("figure");
        const double figure = counter("figure").value_or(milliseconds); // a difference can be below 0
        figures.most = counter(isTime ? "below_ms" : "at_most");
        figures.least = counter("at_least");
        figures.all.push_back(figure);

        std::string target;
        if (figures.most) target = "at most " + Figure(*figures.most);
        if (figures.least) target = "at least " + Figure(*figures.least);
        fmt::print("{:<74} {:>16} {:>18}{}\n", name,
                   Figure(figure) + " " + (isTime ? "ms" : run.report_label), target,
                   figures.IsMet() ? "" : "  MISSED");
    }

    std::map<std::string, Figures> _figures;
};
}

int main(int count, char** arguments) {
    KeepFreedMemory(); // as in the game
    std::vector<char*> all{arguments[0]};
    std::string filter;
    for (int i = 1; i < count; ++i) {
        if (arguments[i][0] == '-')
            all.push_back(arguments[i]);
        else
            filter += (filter.empty() ? "--benchmark_filter=" : "|") + std::string(arguments[i]);
    }
    if (!filter.empty()) all.push_back(filter.data());
    int used = int(all.size());
    benchmark::Initialize(&used, all.data());
    SetLogFile("build/bench-log.txt"); // only the figures belong on the console
    TargetReporter reporter;
    if (benchmark::RunSpecifiedBenchmarks(&reporter) == 0) {
        fmt::print("./bench --benchmark_list_tests lists all names\n");
        return 1;
    }
    std::vector<std::string> missed = reporter.Missed();
    if (!missed.empty())
        fmt::print("\n{} targets missed. Running them again; the best figure counts:\n", missed.size());
    for (int tries = 0; tries < 5 && !missed.empty(); ++tries, missed = reporter.Missed())
        for (const std::string& name : missed) benchmark::RunSpecifiedBenchmarks(&reporter, Exactly(name));
    for (const std::string& name : missed) fmt::print("missed: {}\n", name);
    if (missed.empty() && reporter.HasMeasured()) fmt::print("all targets met\n");
    return missed.empty() ? 0 : 1;
}
