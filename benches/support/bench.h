#pragma once
#include <functional>
#include <string>

// A benchmark: a figure that must stay at or below `most`.
//   static const Benchmark timers("2,000 armed timers", "ms", 0.1, [] { return medianOf(50, frame); });
// Absolute times swing with the machine: where it can be done, measure a peer in the same run and give the
// ratio.
struct Benchmark {
  Benchmark(std::string name, std::string unit, double most, std::function<double()> measure);
};

double timeOf(const std::function<void()>& work);              // milliseconds of one call
double medianOf(int runs, const std::function<void()>& work);  // median milliseconds of so many calls
// Median of a/b, the two called in turn, so that a slow moment hits both.
double ratioOf(int runs, const std::function<void()>& a, const std::function<void()>& b);
