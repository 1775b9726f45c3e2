#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/targets/TGxCut.h"
#include "host/graphics/values/GRxMaterial.h"

#include <cstdint>
#include <span>

class GRxDrawTargetStack;
class GRxImage;
class GRxSliceCapObject;

// Draws geometry cut by section planes, and says how its open cut is to be closed. A value: contexts keep copies.
// Without planes it draws the geometry whole.
class GRxSlicerCapper {
 public:
  enum ESlicing : std::int32_t {
    None = TGxCut::Nothing,
    Half = TGxCut::OnePlane,
    QuarterStays = TGxCut::ByEither,
    ThreeQuartersStay = TGxCut::ByBoth,
  };

  virtual ~GRxSlicerCapper() = default;

  // Draws what remains of the object. The caller does not draw its geometry itself; an object that is never asked to
  // draw counts as sliced away.
  void Draw(GRxDrawTargetStack& targets, GRxSliceCapObject& object);

  bool IsEnabled() const { return GetPlaneCount() > 0; }
  std::int32_t GetSlicingMode() const { return m_cut.mode; }
  std::int32_t GetPlaneCount() const { return static_cast<std::int32_t>(m_cut.Planes().size()); }

  // Planes and boxes are in the space of the geometry. 0 when the planes cut the box, -1 when nothing of it remains,
  // else 1.
  const OlGePlane& GetPlane(std::int32_t index) const { return m_cut.planes[index]; }
  std::int32_t TestBox(const BBox& box) const;

  // The same with its planes as they cut what fills that box, or as they cap it: see TGxCut.
  GRxSlicerCapper Through(const BBox& box, TGxCut::EWhat what) const;

  // Of two planes, each one cuts only on the positive side of its limit: the other plane, turned as needed.
  OlGePlane GetLimit(std::int32_t index) const;

  // Whether an object's cut shall be closed, and whether the capper does so while drawing it: then nobody else has to.
  bool WantsCaps(GRxSliceCapObject& object) const;
  bool CapsItself(GRxSliceCapObject&) const { return false; }

  // Read before a draw and set back after it.
  std::uint32_t GetFlags() const { return m_flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }
  void SetTextured(bool textured) { m_textured = textured; }

  // The capper's own material, else the object's, else the default one. The image may stay null.
  void SetCapMaterial(const GRxMaterial& material) { m_capMaterial = material; }
  void GetCapMaterial(GRxSliceCapObject* object, GRxMaterial& material, GRxImage*& image) const;
  GRxImage* MakeCapImage(const GRxMaterial&) const { return nullptr; }             // caps are plain
  void DrawOutline(const GRxMaterial& material) { m_outlineMaterial = material; }  // with the caps
  void GetOutlineMaterial(GRxSliceCapObject* object, void*, GRxMaterial& material) const;

  // Without caps (0) or with them, for the body drawn next.
  void Reset(std::int32_t caps) { m_caps = caps != 0; }
  bool HasCaps() const { return m_caps; }

  // What the last draw left to do: 1 to draw the faces once more, uncut. 0 without an object.
  std::uint8_t GetCapState() const { return m_capState; }
  void SetCapState(std::uint8_t state) { m_capState = state; }

 protected:
  TGxCut m_cut;  // in the space of the geometry
  OlGeMatrix3d m_modelToWorld;

 private:
  std::uint32_t m_flags = 0;
  bool m_textured = false;
  std::uint8_t m_capState = 0;
  bool m_caps = true;
  GRxMaterial m_capMaterial = GRxMaterial::notAMaterial;
  GRxMaterial m_outlineMaterial{GRxColor(0, 0, 0, 1)};
};

// The capper that nodes make on their stack for one draw and have filled from the scene's section attribute.
class GRxSlicerCapper1Q1H3Q : public GRxSlicerCapper {
 public:
  explicit GRxSlicerCapper1Q1H3Q(std::int32_t slicingMode = None) { m_cut.mode = slicingMode; }

  // Moves the planes that come next along their normals, into what stays. Only numbers above 0 count.
  void PlaneOffset(double offset) { m_offset = offset > 0 ? offset : m_offset; }

  // One plane for Half, else two, in world space, and where the geometry stands. Too few of them slice nothing.
  void SetPlanes(std::int32_t mode, std::span<const OlGePlane> worldPlanes, const OlGeMatrix3d& modelToWorld = {});

  // The part's role in the edited assembly.
  void SetRole(std::int32_t role) { m_role = role; }
  std::int32_t GetRole() const { return m_role; }

 private:
  double m_offset = 0;
  std::int32_t m_role = 0;
};
