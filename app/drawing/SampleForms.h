#pragma once

#include "app/drawing/Drawing.h"

// What the sheets of all samples have in common.

inline sheet::Title SampleTitle(const WString& title, const WString& number, const WString& date,
                                const WString& revision = u"A") {
  return {.owner = u"Northfield Pumps",
          .title = title,
          .number = number,
          .revision = revision,
          .drawnBy = u"M. Okafor",
          .approvedBy = u"L. Brandt",
          .date = date,
          .tolerances = u"ISO 2768-mK"};
}

// Where a parts list stands on the title block.
inline OlGePoint3d AboveTitle(const Drawing& drawing) {
  const BBox frame = drawing.Paper().Frame();
  return {frame.max.x - sheet::Title::c_width, frame.min.y + sheet::Title::c_height, 0};
}
