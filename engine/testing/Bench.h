// Benchmarks with a target. The program `bench` prints each figure next to its target:
//
//     static void UpdateObjects(benchmark::State& state) {
//         …
//         for (auto _ : state) peer.Frame(0.02);
//         AimForTime(state, 0.5);
//     }
//     BENCHMARK(UpdateObjects)->Name("a frame with 10,000 updating components");
#pragma once

#include <benchmark/benchmark.h>
#include <functional>
#include <string>

// The time of one iteration should stay below this.
void AimForTime(benchmark::State& state, double milliseconds);

// For a figure other than time, with its unit.
void AimForAtLeast(benchmark::State& state, double figure, double target, const char* unit);
void AimForAtMost(benchmark::State& state, double figure, double target, const char* unit);

// A line that is printed below the figure.
void Remark(std::string line);

// How long work usually takes, in milliseconds: the median of many runs. The time that `before` takes ahead
// of each doesn't count.
double UsualTime(int times, const std::function<void()>& work, const std::function<void()>& before = {});

// How long all cores have worked for this program so far, in milliseconds: for work that keeps several of
// them busy, such as drawing. Other programs hardly affect it.
double WorkDone();

// How long work keeps the calling thread busy, in milliseconds; waiting doesn't count. Other programs hardly affect it.
double OwnWork(const std::function<void()>& work);

// How long work keeps its caller waiting, in seconds.
double Measure(const std::function<void()>& work);
