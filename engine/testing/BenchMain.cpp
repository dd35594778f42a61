// Runs all benchmarks, or those whose names contain the given words, and prints each figure beside its aim.
#include "engine/base/Log.h"
#include "engine/base/Memory.h"
#include "engine/testing/Bench.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <fmt/core.h>
#include <optional>
#include <string>
#include <vector>

void AimForTime(benchmark::State& state, double milliseconds) { state.counters["below_ms"] = milliseconds; }

void AimForAtLeast(benchmark::State& state, double figure, double aim, const char* unit) {
    state.counters["figure"] = figure;
    state.counters["at_least"] = aim;
    state.SetLabel(unit);
}

void AimForAtMost(benchmark::State& state, double figure, double aim, const char* unit) {
    state.counters["figure"] = figure;
    state.counters["at_most"] = aim;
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

double WorkDone() {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
}

double Measure(const std::function<void()>& work) {
    auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

namespace {

// Four digits that count.
std::string Figure(double value) { return fmt::format("{:.4g}", value); }

class AimReporter : public benchmark::BenchmarkReporter {
public:
    int missed = 0;

    bool ReportContext(const Context&) override {
        fmt::print("{:<74} {:>16} {:>18}\n", "", "measured", "aim");
        return true;
    }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            std::string name = run.run_name.function_name;
            if (run.error_occurred) {
                fmt::print("{:<74} {}\n", name, run.error_message);
                ++missed;
                continue;
            }
            auto counter = [&](const char* key) {
                auto found = run.counters.find(key);
                return found == run.counters.end() ? std::nullopt : std::optional(double(found->second));
            };
            double milliseconds = run.real_accumulated_time / double(run.iterations) * 1000;
            bool isTime = !counter("figure");
            double figure = counter("figure").value_or(milliseconds); // what something adds may be below 0
            std::string unit = isTime ? "ms" : run.report_label;
            auto most = counter(isTime ? "below_ms" : "at_most"), least = counter("at_least");

            std::string aim, verdict;
            if (most) aim = fmt::format("at most {}", Figure(*most));
            if (least) aim = fmt::format("at least {}", Figure(*least));
            if ((most && figure > *most) || (least && figure < *least)) verdict = "  MISSED", ++missed;
            fmt::print("{:<74} {:>16} {:>18}{}\n", name, Figure(figure) + " " + unit, aim, verdict);
        }
        for (const std::string& remark : std::exchange(s_remarks, {})) fmt::print("    {}\n", remark);
        std::fflush(stdout);
    }

    void Finalize() override {
        fmt::print("{}\n", missed ? fmt::format("{} aims missed", missed) : "all aims met");
    }
};
}

int main(int count, char** arguments) {
    KeepFreedMemory(); // as the game does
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
    SetLogFile("build/bench-log.txt"); // only the figures shall stand here
    AimReporter reporter;
    if (benchmark::RunSpecifiedBenchmarks(&reporter) == 0) {
        fmt::print("./bench --benchmark_list_tests lists all names\n");
        return 1;
    }
    return reporter.missed ? 1 : 0;
}
