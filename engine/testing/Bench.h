// Benchmarks with an aim. The program `bench` prints each figure beside its aim:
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

// The time of one iteration shall stay below this.
void AimForTime(benchmark::State& state, double milliseconds);

// Another figure than the time, with its unit.
void AimForAtLeast(benchmark::State& state, double figure, double aim, const char* unit);
void AimForAtMost(benchmark::State& state, double figure, double aim, const char* unit);

// A line that is printed below the figure.
void Remark(std::string line);

// How long work usually takes, in milliseconds: the median of many times. What comes before each does not count.
double UsualTime(int times, const std::function<void()>& work, const std::function<void()>& before = {});

// What all cores have worked for this program so far, in milliseconds: for what keeps several of them busy, such as
// pictures. Other programs hardly change it.
double WorkDone();

// How long work holds up its caller, in seconds.
double Measure(const std::function<void()>& work);
