/*
 * Turns the figures of each benchmark into one line of text and prints the lines as a table. The
 * reporting functions format the figure, what it is compared with and its goal, and Finish stores
 * the line as the label of the benchmark's state. The library hands that label to Table, which
 * prints it beside the name in place of the library's own timings.
 */
#include "bench/Measure.h"

#include <malloc.h>

#include <algorithm>
#include <climits>
#include <cstdio>
#include <string>

namespace {

// Puts only the middle value in its place, so the caller's vector comes back in another order. An
// even count gives the upper of the two middle values: of four, the third smallest. The vector
// must not be empty, as there would be no value to read.
double Median(std::vector<double>& values) {
  const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

std::string Text(double figure, const char* unit) {
  char text[64];
  std::snprintf(text, sizeof text, "%.3g %s", figure, unit);
  return text;
}

// Milliseconds are the largest unit: 0.0005 s becomes "500 us", and 2.5 s becomes "2.5e+03 ms".
std::string TimeText(double seconds) {
  if (seconds < 1e-6) return Text(seconds * 1e9, "ns");
  if (seconds < 1e-3) return Text(seconds * 1e6, "us");
  return Text(seconds * 1e3, "ms");
}

void Finish(benchmark::State& state, const std::string& figure, const std::string& comparison, const std::string& goal,
            bool isMet) {
  char line[256];
  std::snprintf(line, sizeof line, "%9s  %-45s %8s  %s", figure.c_str(), comparison.c_str(), goal.c_str(),
                isMet ? "" : "missed");
  state.SetLabel(line);
}

// What was measured, or why not. Newer versions of the benchmark library have other names for the latter.
template <class Run>
const std::string& TextOf(const Run& run) {
  if constexpr (requires { run.skipped; })
    return run.skipped ? run.skip_message : run.report_label;
  else
    return run.error_occurred ? run.error_message : run.report_label;
}

class Table : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context& context) override {
    // ReportRuns is not given the context, so the width is kept for it here. Returning true lets
    // the benchmarks run.
    m_width = static_cast<int>(context.name_field_width);
    std::puts("Processor time, medians. Touching new memory for the first time costs extra and is left out.");
    std::printf("%-*s %9s  %-45s %8s\n", m_width, "", "measured", "compared with", "goal");
    return true;
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs)
      std::printf("%-*s %s\n", m_width, run.run_name.function_name.c_str(), TextOf(run).c_str());
    // Shows a finished line at once, even when the output goes into a pipe.
    std::fflush(stdout);
  }

 private:
  int m_width = 0;
};

}  // namespace

void Report(benchmark::State& state, double figure, const char* unit, double goal) {
  Finish(state, Text(figure, unit), "", Text(goal, unit), figure <= goal);
}

void ReportBytes(benchmark::State& state, std::size_t bytes, double goal, const char* comparedWith,
                 std::size_t otherBytes) {
  // 30 MB against 20 MB is "1.5 times"; with a goal of 2 it is met, since 30 <= 2 * 20.
  const double megabytes = static_cast<double>(bytes) / 1e6, other = static_cast<double>(otherBytes) / 1e6;
  Finish(state, Text(megabytes, "MB"),
         Text(megabytes / other, "times ") + comparedWith + " (" + Text(other, "MB") + ")", Text(goal, "times"),
         megabytes <= goal * other);
}

void ReportSeconds(benchmark::State& state, std::vector<double>& seconds, double goal) {
  const double median = Median(seconds);
  Finish(state, TimeText(median), "", TimeText(goal), median <= goal);
}

void ReportRatio(benchmark::State& state, std::vector<double>& seconds, double goal, const char* comparedWith,
                 std::vector<double>& otherSeconds) {
  // The ratio of two medians, not the median of ratios: Median reorders each vector by itself, so
  // the pairs are lost.
  const double median = Median(seconds), other = Median(otherSeconds), ratio = median / other;
  Finish(state, TimeText(median), Text(ratio, "times ") + comparedWith + " (" + TimeText(other) + ")",
         Text(goal, "times"), ratio <= goal);
}

int main(int count, char** arguments) {
  // What the program has used once it keeps: the price of new pages is the system's, and differs a hundredfold.
  mallopt(M_MMAP_THRESHOLD, INT_MAX);
  mallopt(M_TRIM_THRESHOLD, INT_MAX);

  benchmark::Initialize(&count, arguments);
  // Initialize has taken out the arguments it knows, so what is left is a mistake.
  if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 1;
  Table table;
  benchmark::RunSpecifiedBenchmarks(&table);
}
