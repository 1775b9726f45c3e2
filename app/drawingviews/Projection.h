#pragma once

#include "app/drawing/StoredValue.h"
#include "host/geometry/BBox.h"
#include "host/graphics/values/GRxCamera.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/utility/WString.h"

#include <algorithm>
#include <cstdint>
#include <vector>

class TGxDisplayList;

namespace sheet {

// Says which body of a model is meant, whatever else that shows, and whether it is open or comes from its cache.
struct BodyName {
  std::vector<std::uint32_t> occurrence = {};  // the ids of the instances that lead to it
  std::uint32_t node = 0;                      // the id of its node

  STORES(occurrence, node)
  auto operator<=>(const BodyName&) const = default;
};

// What a view shows of a model, and how. The focus is seen at the origin, so views with one focus line up. A point of
// the model lies on the sheet at origin + scale * (x, y of the eye); depth is never scaled.
struct Projection {
  WString model = {};  // the name of a ViewedModel
  OlGePoint3d origin = {};
  OlGeVector3d from = {0, -1, 0}, up = OlGeVector3d::kZAxis;
  OlGePoint3d focus = {};
  double scale = 1;
  WString label = {};

  bool showsHidden = true, isShaded = false;
  bool isRaster = false;  // drawn from the bodies with the depth buffer; else its lines are worked out

  // Both make it precise and unshaded.
  bool isSection = false;   // through the focus
  double detailRadius = 0;  // in the model: only what lies this near the focus is shown

  // A broken view leaves out what the eye has between these two x; the rest moves up from the right.
  double breakFrom = 0, breakTo = 0;

  // A ViewedModel::Body serves as a name.
  std::vector<BodyName> referenceBodies = {};  // only stand around: narrow chain lines, which hide nothing
  std::vector<BodyName> wholeBodies = {};      // that a section leaves uncut

  STORES(model, origin, from, up, focus, scale, label, showsHidden, isShaded, isRaster, isSection, detailRadius,
         breakFrom, breakTo, referenceBodies, wholeBodies)
  bool operator==(const Projection&) const = default;

  double Scale() const { return scale >= 1e-6 && scale <= 1e6 ? scale : 1; }
  bool IsRaster() const { return isRaster && !isSection && !IsDetail(); }
  bool IsShaded() const { return isShaded && !isSection && !IsDetail(); }
  bool IsDetail() const { return detailRadius > 0; }
  bool IsReference(const BodyName& body) const { return std::ranges::count(referenceBodies, body); }
  bool IsWhole(const BodyName& body) const { return std::ranges::count(wholeBodies, body); }
  GRxWorldCamera Camera() const;
  OlGeMatrix3d ToEye() const { return Camera().GetViewingMatrix(); }

  static constexpr double c_margin = 0.2, c_gapOfBreak = 0.4;  // on paper: around the bodies, and between the pieces
  bool IsBroken() const { return ShiftOfBreak() > 0; }
  double ShiftOfBreak() const { return std::max(0.0, breakTo - breakFrom - c_gapOfBreak / Scale()); }  // in the model

  // Where, around the origin, a box lies that the eye sees. What ends in the break ends at its side, and what lies in
  // there altogether has the gap.
  BBox OnPaper(const BBox& seen) const;

  // Of a view whose bodies have that box around its origin: the whole, or what lies left and right of the break.
  struct Piece {
    BBox onSheet;
    OlGeMatrix3d shift;  // in the model, as the eye sees it
  };
  std::vector<Piece> Pieces(const BBox& bodies) const;

  OlGeMatrix3d Place() const { return OlGeMatrix3d::translation(origin - OlGePoint3d()); }
  void Fill(TGxDisplayList& list) const;  // precise lines, hatching, border and label; nothing without the model
};

GRxLineStyle ReferenceLineStyle();

}  // namespace sheet
