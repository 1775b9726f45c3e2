#pragma once

#include "host/geometry/BBox.h"
#include "host/graphics/targets/GRxDrawCodes.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/graphics/values/GRxMaterial.h"
#include "host/graphics/values/GRxPoint3f.h"
#include "host/scene/lists/TGxPickRuns.h"
#include "host/scene/lists/TGxSelection.h"

#include <memory>
#include <optional>
#include <vector>

class QMTxBlendrixBody;
class TGxGraphicsContext;
class TGxRetainedSceneNode;
class TGxScenePath;
class TGxSelectionContextBase;
struct TGxQVRRenderItemData;

// How one drawing of a shape differs from the shape itself.
struct TGxCacheLook {
  // As the view's styles ask, in the shape's own colours.
  static TGxCacheLook OfBodyIn(const TGxGraphicsContext& view);
  static TGxCacheLook OfMeshIn(const TGxGraphicsContext& view);

  bool hasFaces = true, hasLines = true;
  bool hasSilhouettes = false;   // in the colour of the lines; they hold for one camera
  bool showsBothSides = false;   // of faces
  bool hasCaps = true;           // where a section cuts it
  bool onlyHides = false;        // faces are there for what lies behind them
  bool addsHiddenLines = false;  // lines that lie behind faces are drawn too
  std::optional<std::uint16_t> dashes, hiddenDashes;
  std::optional<GRxMaterial> material;  // in place of the shape's main one,
  bool coversAllFaces = false;          // or of all
  std::optional<float> opacity;         // of all faces of a preview
  std::optional<GRxColor> lineColor;
};

// A hit on a shape, in world space; it has no item. A ray finds the nearest face and the nearest line, an area either.
class TGxCachedSelection : public TGxSelection {
 public:
  TGxCachedSelection(const OlGePoint3d& point, bool isEdge) : TGxSelection({}, point), m_isEdge(isEdge) {}
  bool IsEdge() const { return m_isEdge; }  // of a body; the lines of anything else are none

 private:
  bool m_isEdge;
};

// What one leaf of a part draws, in its own frame: one level of detail, without textures. Never changes, and is shared
// by the cache, by all occurrences of the leaf and by their render lists.
class TGxCacheShape : public std::enable_shared_from_this<TGxCacheShape> {
 public:
  struct Style {
    GRxMaterial material;
    GRxLineStyle lineStyle;
    std::int32_t faceCulling = GRxCulling::Off;
    std::int32_t depthPriority = 0;
    std::int32_t marker = 0;  // a built-in one
    float markerScale = 1;
    bool isLit = true, isTransparent = false, depthTest = true, depthModify = true;

    bool operator==(const Style&) const = default;
  };

  // All that is drawn in one style.
  struct Piece {
    enum EKind : std::uint8_t { Triangles, Lines, LineStrip, Dots, Markers };

    EKind kind = Triangles;
    Style style;
    std::vector<GRxPoint3f> points;
    std::vector<std::uint32_t> indices;  // three a triangle, two a line; the other kinds have none
    std::vector<GRxVector3f> normals;    // none, or one a point
    std::vector<GRxColor> colors;        // none, or one a point, a triangle or a line

    bool IsSound() const;  // the arrays fit each other, and hold numbers only
  };

  // The pieces are sound. The box is the live node's, whatever that draws; none: that of the points.
  explicit TGxCacheShape(std::vector<Piece> pieces, const std::optional<BBox>& box = {});
  ~TGxCacheShape();

  // What the last node of the path draws there into a render list, at the view's tolerance and whether it is hidden or
  // not. Begin the path at the part's root, so that nothing of one occurrence gets in. Null when it draws nothing.
  static std::shared_ptr<const TGxCacheShape> Take(const TGxScenePath& leaf, TGxGraphicsContext& view);

  const std::vector<Piece>& Pieces() const { return m_pieces; }
  const BBox& Box() const { return m_box; }
  const GRxMaterial& MainMaterial() const { return m_mainMaterial; }  // that of the largest part of its surface
  bool HasSeeThroughFaces(const TGxCacheLook& look) const;

  // Under the modeling matrix of the view's target. The shape is held by a shared pointer.
  void Draw(TGxGraphicsContext& view, const TGxCacheLook& look = {}) const;

  // The nearest so far, of each sort.
  struct Hits {
    TGxPickRegion::Hit face, line;  // points count as lines
    void HandTo(TGxSelectionContextBase& pick, bool areLinesEdges) const;
  };
  // The region is given, and hits are noted, in the frame in which the shape stands at `place`; null: in its own.
  void Pick(const TGxPickRegion& region, Hits& hits, const OlGeMatrix3d* place = nullptr) const;

  // What caps are made from: a copy of the triangles, and a node whose address stands for them. Made when first asked.
  TGxQVRRenderItemData& RenderItems() const;
  TGxRetainedSceneNode& RetainedNode() const;

  // All its triangles as one mesh, to be cut. Made when first asked.
  const QMTxBlendrixBody& ForToolkit() const;

 private:
  struct Retained;
  Retained& Retain() const;
  GRxMaterial MaterialOf(const Piece& faces, const TGxCacheLook& look) const;
  void DrawPiece(TGxGraphicsContext& view, std::size_t index, const TGxCacheLook& look, bool isHidden) const;
  bool PickPiece(const TGxPickRegion& region, std::size_t index, TGxPickRegion::Hit& hit) const;
  void DrawSilhouettes(TGxGraphicsContext& view, const TGxCacheLook& look, bool isHidden) const;

  std::vector<Piece> m_pieces;
  BBox m_box;
  GRxMaterial m_mainMaterial;
  mutable std::unique_ptr<Retained> m_retained;
  mutable std::unique_ptr<QMTxBlendrixBody> m_forToolkit;

  struct Derived {
    BBox box;
    TGxPickRuns runs;
  };
  mutable std::vector<Derived> m_derived;  // of each piece
};
