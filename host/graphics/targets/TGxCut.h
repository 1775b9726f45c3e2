#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePlane.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

// What a section takes away: all that lies on the negative side of its plane, of either of two, or of both. A value.
//
// Most sections lie in the plane of a face, whose corners are rounded to either side of it. So what is nearer to a
// plane than about a millionth of a body's size counts as in it. A body that a plane only touches is whole, or gone; of
// one that is cut, what lies in the plane goes too, and the cap takes its place.
struct TGxCut {
  enum EMode : std::int32_t { Nothing = 0, OnePlane = 1, ByEither = 2, ByBoth = 3 };
  enum ESort : std::int8_t { Gone = -1, Cut = 0, Kept = 1 };

  std::int32_t mode = Nothing;
  std::array<OlGePlane, 2> planes;

  std::span<const OlGePlane> Planes() const {
    return {planes.data(), static_cast<std::size_t>(std::clamp<std::int32_t>(mode, 0, 2))};
  }

  // By the box of a body in its own frame, where these planes are too. Cut for an empty box, of which nothing is known.
  ESort Sort(const BBox& box) const { return Sort(box, WidthOfPlanes(box)); }

  // As it cuts what fills that box: its planes go beyond all that lies in them, into what stays of the body, and away
  // from one that they only touch. Nothing for one that is whole.
  enum EWhat : std::uint8_t { Body, Caps };
  TGxCut Through(const BBox& box, EWhat what = Body) const;

  TGxCut Through(const BBox& ownBox, const OlGeMatrix3d& place) const {  // the same for a body that stands there
    return TransformedBy(place.inverse()).Through(ownBox).TransformedBy(place);
  }

  // By a box in another frame, where the body may stand turned: Cut as long as only its own box can tell.
  ESort SortRoughly(const BBox& box) const { return Sort(box, 0); }

  bool Takes(const OlGePoint3d& point) const;
  TGxCut TransformedBy(const OlGeMatrix3d& matrix) const;
  bool IsSameAs(const TGxCut& other) const;  // to the last digit

 private:
  static double WidthOfPlanes(const BBox& box);
  ESort Sort(const BBox& box, double width) const;
};
