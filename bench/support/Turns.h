#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <functional>
#include <vector>

// Does the next piece of work, and gives the seconds that it took.
using next_t = std::function<double()>;

inline double Median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// The two take turns, so that both meet the same load of the machine.
inline void Compare(benchmark::State& state, const next_t& ours, const next_t& other) {
    std::vector<double> oursTook, otherTook;
    ours(), other();
    for (auto _ : state) {
        state.SetIterationTime(oursTook.emplace_back(ours()));
        otherTook.push_back(other());
    }
    state.counters = {{"ours_ms", 1000 * Median(oursTook)},
                      {"other_ms", 1000 * Median(otherTook)},
                      {"ratio", Median(oursTook) / Median(otherTook)}};
}
