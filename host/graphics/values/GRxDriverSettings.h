#pragma once

#include <cstdint>

// What the graphics system can do on this machine. Settable; the defaults are the same everywhere.

struct GRxQVRSupport {
  enum ESupport : std::int32_t {
    Immediate = 0,  // without shader requests and image-based lighting
    Retained = 2,   // the system keeps what it draws
  };
};
std::int32_t GetQVRSupport();
void SetQVRSupport(std::int32_t support);

struct GRxDriverSettings {
  // How much may be drawn at a time: 0 modest, higher is more.
  static std::int32_t GetUserOptimizationLevel();
  static void SetUserOptimizationLevel(std::int32_t level);
};
