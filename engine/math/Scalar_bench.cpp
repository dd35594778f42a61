/*
 * Times a million calls each of Sin, Pow and GradientNoise for inputs from 0 to about 1000, and
 * hands each run's state with its own aim to AimForTime.
 */
#include "engine/math/Noise.h"
#include "engine/math/Scalar.h"
#include "engine/testing/Bench.h"

namespace {

template <class Function>
void Million(benchmark::State& state, Function function, double aim) {
    for (auto _ : state) {
        float sum = 0;
        for (int i = 0; i < 1000000; ++i) sum += function(float(i) * 0.001f);
        // Unless the sum counts as used, the compiler may drop the whole loop.
        benchmark::DoNotOptimize(sum);
    }
    AimForTime(state, aim);
}
void Sines(benchmark::State& state) { Million(state, Sin, 12); }
void Powers(benchmark::State& state) {
    Million(
        state, [](float x) { return Pow(x, 2.2f); }, 40);
}
void Noises(benchmark::State& state) {
    Million(
        state, [](float x) { return GradientNoise(x, 0.5f); }, 20);
}
BENCHMARK(Sines)->Name("a million sines");
BENCHMARK(Powers)->Name("a million powers");
BENCHMARK(Noises)->Name("a million values of noise");
}
