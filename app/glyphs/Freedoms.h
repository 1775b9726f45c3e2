#pragma once

#include "app/assembly/Assembly.h"

#include <optional>

// How an instance can still move while all others stand, in its own frame. Directions are unit vectors at right angles.
struct Freedoms {
  std::vector<OlGeVector3d> slides, turns;
  std::optional<OlGePoint3d> pivot;  // on the one axis that it turns about; none: about any parallel one

  static Freedoms Of(const InstanceModel& instance, const AssemblyModel& model);
};

// Arrows that keep up with its moves and its constraints. False for an instance that was not placed loose.
bool ShowFreedoms(const Assembly& assembly, std::uint32_t instance, bool shown = true);
