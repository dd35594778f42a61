#include "engine/base/Hash.h"
#include "engine/base/OrderedMap.h"
#include "engine/testing/Bench.h"

namespace {

void FillAndFind(benchmark::State& state) {
    for (auto _ : state) {
        OrderedMap<uint32_t, int> map;
        for (uint32_t i = 0; i < 100000; ++i) map[MixBits(i)] = int(i);
        int sum = 0;
        for (uint32_t i = 0; i < 100000; ++i) sum += *map.Find(MixBits(i));
        for (auto& [key, value] : map) sum -= value;
        benchmark::DoNotOptimize(sum);
    }
    AimForTime(state, 15);
}
BENCHMARK(FillAndFind)->Name("filling an ordered map with 100,000 keys, finding and visiting each");
}
