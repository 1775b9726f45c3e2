#pragma once

// Name a stretch of work for a profiler; none is built in.
struct UTxProfiler {
  explicit UTxProfiler(const char*) {}
};
struct UTxLog {
  struct CTimeCapturer {
    CTimeCapturer(const char*, bool&, bool) {}
  };
};
