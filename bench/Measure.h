#pragma once

#include <benchmark/benchmark.h>

#include <ctime>
#include <vector>

// What kwtg_bench measures, one line of its table each. Goals are upper limits.
//
//   void SaveMesh(benchmark::State& state) {
//     …
//     Compare(state, 1.5, "copying its bytes", [&] { save }, [&] { copy });
//   }
//   LINE("Saving a mesh of ten million points", SaveMesh);
#define LINE(title, function) \
  [[maybe_unused]] static auto* const s_##function = benchmark::RegisterBenchmark(title, function)->UseManualTime()

// The rest of the line. The goal is a ratio when there is something to compare with, else a figure in the same unit.
void Report(benchmark::State& state, double figure, const char* unit, double goal);
void ReportBytes(benchmark::State& state, std::size_t bytes, double goal, const char* comparedWith,
                 std::size_t otherBytes);
void ReportSeconds(benchmark::State& state, std::vector<double>& seconds, double goal);
void ReportRatio(benchmark::State& state, std::vector<double>& seconds, double goal, const char* comparedWith,
                 std::vector<double>& otherSeconds);

// Processor time of the whole program: what else runs on the machine hardly counts.
inline double ProcessorSeconds() {
  timespec now;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) + 1e-9 * static_cast<double>(now.tv_nsec);
}

template <class Work>
double SecondsOf(Work& work, int times) {
  const double start = ProcessorSeconds();
  for (int i = 0; i < times; ++i) work();
  return (ProcessorSeconds() - start) / times;
}

// Short work is done several times between two looks at the clock. The first time does not count, here and below: it
// brings memory into the program that the later ones use again.
template <class Work>
void Time(benchmark::State& state, double goalSeconds, int times, Work work) {
  std::vector<double> seconds;
  work();
  for (auto _ : state) {
    seconds.push_back(SecondsOf(work, times));
    state.SetIterationTime(seconds.back() * times);
  }
  ReportSeconds(state, seconds, goalSeconds);
}

// For work that needs something new each time, which the first function makes.
template <class Prepare, class Work>
void TimeOnNew(benchmark::State& state, double goalSeconds, Prepare prepare, Work work) {
  std::vector<double> seconds;
  work(*prepare());
  for (auto _ : state) {
    const auto prepared = prepare();
    const auto workOnIt = [&] { work(*prepared); };
    seconds.push_back(SecondsOf(workOnIt, 1));
    state.SetIterationTime(seconds.back());
  }
  ReportSeconds(state, seconds, goalSeconds);
}

template <class Work>
double Seconds(Work work) {
  return SecondsOf(work, 1);
}

// Both take turns, so that they meet the same machine. Each answers how long the part of it took that counts.
template <class Work, class Other>
void CompareSeconds(benchmark::State& state, double goalRatio, const char* comparedWith, Work work, Other other) {
  std::vector<double> seconds, otherSeconds;
  other();
  work();
  for (auto _ : state) {
    otherSeconds.push_back(other());
    seconds.push_back(work());
    state.SetIterationTime(seconds.back() + otherSeconds.back());
  }
  ReportRatio(state, seconds, goalRatio, comparedWith, otherSeconds);
}

// The same where all of both counts.
template <class Work, class Other>
void Compare(benchmark::State& state, double goalRatio, const char* comparedWith, Work work, Other other) {
  CompareSeconds(
      state, goalRatio, comparedWith, [&] { return SecondsOf(work, 1); }, [&] { return SecondsOf(other, 1); });
}
