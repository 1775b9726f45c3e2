#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class TGxGraphicsContext;

// What the view's styles, the user's settings and the part's role (PMxPartRoleAttr::ERole) leave of a body.
struct KWTG_API BodyFilter {
  std::int32_t mask = 0;   // BodyDrawMask
  bool onlyHides = false;  // faces are there for what lies behind them

  static BodyFilter OfPartBody(const TGxGraphicsContext& view, std::int32_t role);
  // Unless the graphics system retains what it draws, these follow the user's display styles for the role.
  static BodyFilter OfBodySet(const TGxGraphicsContext& view, std::int32_t role);

  // Whether the view, where a section cuts the body, shows the outline of the cut.
  bool WantsSliceOutline(const TGxGraphicsContext& view) const;
};

// Whether lines that lie behind faces are dashed in that view.
KWTG_API bool HasDashedHiddenLines(const TGxGraphicsContext& view);
