/*
 * Draws one level of a body: the faces first, then with texture off the edges, vertices,
 * silhouettes and the outline of the cut. DrawBody shows the level, puts the top list's attributes
 * in force, chooses between merged and plain lists and hands most aspects to a Drawing, which
 * draws directly without a capper and slices with one. Attribute scopes, filters and pushed states
 * last as long as the local objects that hold them, so the order of declarations and blocks
 * decides what applies to which draw. Single entities, picking and the silhouettes of an item have
 * entry points of their own.
 */
#include "bodydl/engine/BodyDLDraw.h"

#include "bodydl/engine/BodyDLEngine.h"
#include "bodydl/engine/ListSliceCapObject.h"
#include "bodydl/engine/NoTextureDrawTarget.h"
#include "host/graphics/targets/GRxFiltered.h"
#include "host/graphics/targets/GRxSlicerCapper.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDLContext.h"
#include "host/scene/lists/TGxDLSelectionContext.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxSilhouettes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/scene/view/TGxSliceOutlineDT.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <limits>
#include <optional>

std::int32_t BodyDrawMaskOf(const TGxGraphicsContext& graphics) {
  // This style overrides the rest, which are not even asked for. Otherwise the bits add up: faces
  // and edges give 1 | 2 = 3. SliceOutline is not derived from a style here; a caller that wants
  // it adds the bit.
  if (graphics.IsRenderStyleOn(TGxRenderStyle::SilhouettesOnly)) return BodyDrawMask::Silhouettes;
  const auto part = [&](TGxRenderStyle::ERenderStyle style, BodyDrawMask::EMask bit) {
    return graphics.IsRenderStyleOn(style) ? bit : 0;
  };
  return part(TGxRenderStyle::Faces, BodyDrawMask::Faces) | part(TGxRenderStyle::Edges, BodyDrawMask::Edges) |
         part(TGxRenderStyle::Vertices, BodyDrawMask::Vertices) |
         part(TGxRenderStyle::Silhouettes, BodyDrawMask::Silhouettes);
}

bool IsTransparent(const TGxDisplayListItem& item) {
  const auto found = item.FindAttribute(TGxPrimitiveAttrType::ColorMaterial);
  // The value works as an opacity here: 1 counts as opaque and 0.5 as transparent. An item without
  // a colour attribute of its own counts as opaque.
  return found && static_cast<TGxColorMaterialPrimAttr&>(*found).GetMaterial().GetTransparency() < 1;
}

namespace {

constexpr std::int32_t c_outlineDepth = 2;
constexpr std::int32_t c_linesPriority = 20;
// The largest priority that the type can hold, so no material met further down can exceed it.
constexpr std::int32_t c_aboveAllMaterials = std::numeric_limits<std::int32_t>::max();

// Silhouettes and outlines of a body are in the colour of its edges.
GRxColor SilhouetteColor(BodyDLEngine& engine) {
  // Asked without creating, so that drawing does not add an attribute stack to the list. If the
  // edges have no colour, their last colour is tried, and after that opaque black is used.
  const SmartPtr<TGxPrimAttrStack> edges = engine.GetAttributes(BodyGroup::Edges, false);
  auto found = edges ? edges->Find(TGxPrimitiveAttrType::ColorMaterial) : nullptr;
  if (!found) found = engine.LastColorOf(BodyGroup::Edges).Get();
  return found ? static_cast<TGxColorMaterialPrimAttr&>(*found).GetColor() : GRxColor(0, 0, 0, 1);
}

void ApplyLastColor(BodyDLEngine& engine, BodyGroup::EGroup group, TGxPrimAttrCtx::Scope& scope) {
  engine.LastColorOf(group).Apply(scope, engine.GetAttributes(group, false));
}

// Without a depth priority it keeps the one in force. Where the cut is closed, its faces have an edge in common.
void DrawOutline(GRxSlicerCapper* capper, bool isClosed, TGxDisplayList* list, const GRxColor& color,
                 TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, bool inContext,
                 std::optional<std::int32_t> depth) {
  TGxSliceOutlineDT outline(capper, color);
  const GRxFiltered filtered(graphics->GetDrawTargetStack(), outline);
  // Pushed only where the next line changes the priority. It is declared after the filter and so
  // ends before it.
  const GRxPushedState state(depth ? &outline : nullptr, GRxState::DepthPriority);
  if (depth) outline.SetDepthPriority(*depth);
  TGxMeshAspectsPrimAttr onlyFaces(true, false, 1);
  TGxColorMaterialPrimAttr look(color, c_aboveAllMaterials);
  TGxPrimAttrCtx::Scope scope(*attributes, &outline);
  scope.Apply(onlyFaces);
  scope.Apply(look);
  if (inContext) list->DrawInContext(graphics, attributes);
  else list->Draw(graphics, attributes);
  if (isClosed) outline.DrawCrease();
}

// Takes note of meshes, which lie in one space, as one surface: where two of them meet, each knows but its own side.
class WholeSurface : public GRxDrawTargetSurrogate {
 public:
  explicit WholeSurface(bool onlySmooth) : m_onlySmooth(onlySmooth) {}

  void DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors, TexCoords, std::int32_t, std::int32_t,
                       GRxGeometryResource*) override {
    // A mesh counts its indices from its own first point, so they are moved on by the points noted
    // before: after a mesh of four points, index 2 of the next becomes 6. An index beyond its own
    // mesh becomes the largest number instead, since moving it on could make it hit a point of
    // another mesh.
    const auto before = static_cast<std::uint32_t>(m_points.size());
    m_points.insert(m_points.end(), points.begin(), points.end());
    // Normals matter only for leaving out sharp edges; otherwise the list stays empty. When they
    // are kept there must be one for each point, or the normals of the next mesh would be read for
    // the wrong points.
    if (m_onlySmooth) {
      m_normals.insert(m_normals.end(), normals.begin(), normals.end());
      m_normals.resize(m_points.size());  // a face may have none
    }
    const auto corners = m_triangles.insert(m_triangles.end(), triangles.begin(), triangles.end());
    std::transform(corners, m_triangles.end(), corners, [&](std::uint32_t point) {
      return point < points.size() ? before + point : std::numeric_limits<std::uint32_t>::max();
    });
  }

  void DrawSilhouettes(const TGxGraphicsContext& view) const {
    TGxDrawSilhouettes(view, m_points, m_triangles, m_normals);
  }

 private:
  bool m_onlySmooth;  // leaves out sharp edges
  std::vector<GRxPoint3f> m_points;
  std::vector<GRxVector3f> m_normals;
  std::vector<std::uint32_t> m_triangles;
};

// Depth first, through every filled slot and without regard to the level that is shown. An entity
// that has meshes at several levels therefore yields more of them than one draw shows.
void FindMeshes(TGxDisplayListItem& item, std::vector<const TGxDisplayListMesh*>& meshes) {
  if (const auto* mesh = RSe::Cast<TGxDisplayListMesh>(&item)) meshes.push_back(mesh);
  const TGxDisplayList* list = item.AsList();
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (TGxDisplayListItem* child = list->GetItem(i).GetTarget()) FindMeshes(*child, meshes);
}

// One draw of a body; the steps are in the order in which they are taken.
class Drawing {
 public:
  Drawing(BodyDLEngine& engine, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper)
      : m_engine(engine), m_graphics(graphics), m_attributes(attributes), m_capper(capper), m_box(engine.GetBBox()) {}

  void Faces(TGxDisplayList& faces, const DrawClosedFaces& drawClosed) const {
    TGxPrimAttrCtx::Scope scope(*m_attributes, m_graphics->GetDrawTarget());
    ApplyLastColor(m_engine, BodyGroup::Faces, scope);
    // A list with nothing to draw goes this way even with a capper, so drawClosed is not called
    // for it.
    if (!m_capper || !faces.HasDrawableItems()) return faces.Draw(m_graphics, m_attributes);
    // The callback takes over completely: nothing is drawn here after it, so it has to draw the
    // sliced faces as well as the caps.
    if (drawClosed) return drawClosed(faces);
    ListSliceCapObject sliced(&faces, m_graphics, m_attributes, m_box, IsTransparent(faces), true);
    m_capper->Draw(m_graphics->GetDrawTargetStack(), sliced);  // culled as ever: each side may have its own pass
  }

  void Edges(TGxDisplayList& edges) const {
    TGxPrimAttrCtx::Scope scope(*m_attributes, m_graphics->GetDrawTarget());
    ApplyLastColor(m_engine, BodyGroup::Edges, scope);
    if (!m_capper) return edges.Draw(m_graphics, m_attributes);
    ListSliceCapObject sliced(&edges, m_graphics, m_attributes, m_box);
    m_capper->Draw(m_graphics->GetDrawTargetStack(), sliced);
  }

  void Silhouettes(TGxDisplayList& faces, bool hasEdges) const {
    TGxMeshAspectsPrimAttr besideEdges(false, true, c_linesPriority);
    besideEdges.SetOnlySmooth(true);
    TGxPrimAttrCtx::Scope scope(*m_attributes, m_graphics->GetDrawTarget());
    // Without a capper the wish for smooth silhouettes only reaches DrawItemWithCapAttributes
    // through the attribute context, where it looks for the mesh aspects. The scope must therefore
    // still be open when that is called.
    if (hasEdges) scope.Apply(besideEdges);
    const GRxColor color = SilhouetteColor(m_engine);
    if (!m_capper) return DrawItemWithCapAttributes(&faces, color, m_graphics, m_attributes, false);
    BodyDLSilhouetteSliceCapObject sliced(&faces, m_graphics, m_attributes, m_box, color);
    m_capper->Draw(m_graphics->GetDrawTargetStack(), sliced);
  }

  void SliceOutline(TGxDisplayList& faces, bool isClosed) const {
    // Zero means that the planes cut the box. A body wholly on one side has no outline of a cut.
    if (!m_capper || m_capper->TestBox(m_box) != 0) return;
    // A body that lies above others, as T-splines do, would cover an outline at the usual depth.
    std::optional<std::int32_t> depth;
    if (!m_engine.GetDisplayList()->FindAttribute(TGxPrimitiveAttrType::DepthPriority)) depth = c_outlineDepth;
    GRxSlicerCapper cuts = m_capper->Through(m_box, TGxCut::Body);
    DrawOutline(&cuts, isClosed, &faces, SilhouetteColor(m_engine), m_graphics, m_attributes, true, depth);
  }

 private:
  BodyDLEngine& m_engine;
  TGxGraphicsContext* m_graphics;
  TGxPrimAttrCtx* m_attributes;
  GRxSlicerCapper* m_capper;
  BBox m_box;
};

}  // namespace

TGxDisplayList* DrawnFaces(const BodyDLEngine& engine, std::int32_t level) {
  return engine.Levels().IsCoalesced(level) ? engine.GetCoalescedFaceDL() : engine.GetFaceList();
}

TGxDisplayList* DrawnEdges(const BodyDLEngine& engine, std::int32_t level) {
  return engine.Levels().IsCoalesced(level) ? engine.GetCoalescedEdgeDL() : engine.GetEdgeList();
}

void DrawBody(BodyDLEngine& engine, std::int32_t level, std::int32_t mask, TGxGraphicsContext* graphics,
              TGxPrimAttrCtx* attributes, GRxSlicerCapper* capper, const DrawClosedFaces& drawClosed) {
  TGxDisplayList* top = engine.GetDisplayList();
  if (!top) return;
  // The level is a switch attribute of the top list, so it is set before that list's attributes
  // are put in force below.
  engine.ShowLevel(level);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  scope.Apply(top->GetAttributes().get());

  TGxDisplayList* faces = DrawnFaces(engine, level);
  TGxDisplayList* edges = DrawnEdges(engine, level);
  const Drawing drawing(engine, graphics, attributes, capper);
  if (faces && mask & BodyDrawMask::Faces) drawing.Faces(*faces, drawClosed);

  // The capper's flags tell of the faces, whatever slicing the lines does to them.
  const std::uint32_t flags = capper ? capper->GetFlags() : 0;
  // The flags are read between the faces and the lines: sooner they would miss what drawing the
  // faces did to them, later they would tell of the lines.
  const Held flagsOfFaces(flags, flags, [&](std::uint32_t kept) {
    if (capper) capper->SetFlags(kept);
  });

  constexpr std::int32_t c_lines = BodyDrawMask::Edges | BodyDrawMask::Silhouettes | BodyDrawMask::SliceOutline;
  const GRxPushedState state(mask & c_lines ? graphics->GetDrawTarget() : nullptr, GRxState::Texture);
  // Declared before the filter that refers to it, because locals end in reverse order and the
  // filter has to go first.
  NoTextureDrawTarget noTexture;
  std::optional<GRxFiltered> plain;
  if (mask & c_lines) {
    graphics->GetDrawTarget()->EnableTexture(false, nullptr, false);
    // This stays in place to the end of the function, so vertices are drawn through it too when a
    // line bit is set. With a mask of Faces and Vertices alone it is not set up.
    plain.emplace(graphics->GetDrawTargetStack(), noTexture);
  }
  if (edges && mask & BodyDrawMask::Edges) drawing.Edges(*edges);
  TGxDisplayList* vertices = engine.GetVertexList();
  if (vertices && mask & BodyDrawMask::Vertices) vertices->Draw(graphics, attributes);
  // Levels with wraps get no silhouettes. Edges count as drawn beside them only if the mask asks
  // for them and the list has something to draw; otherwise the sharp edges would be missing from
  // the picture altogether.
  if (faces && mask & BodyDrawMask::Silhouettes && !engine.Levels().HasWraps(level))
    drawing.Silhouettes(*faces, mask & BodyDrawMask::Edges && edges && edges->HasDrawableItems());
  // The outline is treated as closed only if a callback closes the cut and the visual style shows
  // caps. Only then does DrawOutline add the crease between faces and cut.
  if (faces && mask & BodyDrawMask::SliceOutline)
    drawing.SliceOutline(*faces, drawClosed && TGxVisualStyle::ShowsCaps(graphics->GetVisualStyle()));
}

void DrawSlicedFaces(GRxSlicerCapper& capper, GRxSliceCapObject& faces, TGxGraphicsContext* graphics,
                     TGxPrimAttrCtx* attributes) {
  TGxFaceCullingPrimAttr bothSides(GRxCulling::Off, 2);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  // Where no plane cuts the box the culling in force is kept, as the cut opens no view of the
  // inside.
  if (capper.TestBox(faces.GetBoundingBox()) == 0) scope.Apply(bothSides);
  capper.Draw(graphics->GetDrawTargetStack(), faces);
}

void BodyDLDrawSliceOutline(GRxSlicerCapper* capper, TGxDisplayList* list, const GRxColor& color,
                            TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes, bool inContext) {
  TGxDLContext request(graphics, attributes);
  // DrawOutline gets a capper in either case: for null, one made by default takes its place.
  // Unlike the outline of a whole body, this one is taken as closed and has a fixed depth
  // priority.
  GRxSlicerCapper cuts = capper ? capper->Through(list->BoundingBox(&request), TGxCut::Body) : GRxSlicerCapper();
  DrawOutline(&cuts, true, list, color, graphics, attributes, inContext, c_outlineDepth);
}

void DrawBodyEntity(BodyDLEngine& engine, BodyEntity& entity, std::int32_t mask, TGxGraphicsContext* graphics,
                    TGxPrimAttrCtx* attributes) {
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  ApplyLastColor(engine, entity.IsFace() ? BodyGroup::Faces : BodyGroup::Edges, scope);
  if (!entity.IsFace()) return entity.DrawInContext(graphics, attributes);
  if (mask == 0 || mask & BodyDrawMask::Faces) {
    TGxFaceCullingPrimAttr bothSides(0, 2);
    // A scope of its own, closed before the silhouettes are drawn, so that the culling set for the
    // face does not reach them.
    TGxPrimAttrCtx::Scope ofFace(*attributes, graphics->GetDrawTarget());
    ofFace.Apply(bothSides);
    entity.DrawInContext(graphics, attributes);
  }
  if (mask & BodyDrawMask::Silhouettes)
    DrawItemWithCapAttributes(&entity, SilhouetteColor(engine), graphics, attributes, true);
}

void DrawItemWithCapAttributes(TGxDisplayListItem* item, const GRxColor& color, TGxGraphicsContext* graphics,
                               TGxPrimAttrCtx* attributes, bool inContext) {
  const auto* aspects = RSe::Cast<TGxMeshAspectsPrimAttr>(attributes->Find(TGxPrimitiveAttrType::MeshAspects));
  const bool areBesideEdges = aspects && aspects->GetOnlySmooth();
  std::vector<const TGxDisplayListMesh*> meshes;
  if (areBesideEdges) {
    FindMeshes(*item, meshes);
    // This also holds when no mesh was found, so an item without meshes draws nothing beside
    // edges.
    const bool areFlat = std::ranges::none_of(meshes, &TGxDisplayListMesh::GetEnableSilhouettes);
    if (areFlat) return;  // all their outlines are edges
  }

  TGxMeshAspectsPrimAttr onlyFaces(true, false, c_linesPriority);
  TGxColorMaterialPrimAttr look(color, c_aboveAllMaterials);
  TGxMultiPassPrimAttr onePass(c_linesPriority);
  onePass.AddPass(new TGxPrimAttrStack);
  TGxPrimAttrCtx::Scope scope(*attributes, graphics->GetDrawTarget());
  scope.Apply(look);
  scope.Apply(onePass);
  const auto draw = [&] {
    if (inContext) item->DrawInContext(graphics, attributes);
    else item->Draw(graphics, attributes);
  };
  // Meshes are counted only when sharp edges are left out. In the other case the count is 0 here,
  // and even a single mesh takes the longer way below.
  if (meshes.size() == 1) return draw();  // it knows all its sides

  scope.Apply(onlyFaces);
  WholeSurface surface(areBesideEdges);
  {
    // While this filter is in place the item's meshes are noted instead of shown. The block ends
    // it before the silhouettes are drawn, so that they reach the real target and not the surface
    // that takes notes.
    const GRxFiltered noting(graphics->GetDrawTargetStack(), surface);
    draw();
  }
  surface.DrawSilhouettes(*graphics);
}

void PickEntities(CRTree& index, TGxSelectionContextBase* selection, TGxDisplayListSelector* selector) {
  const std::optional<TGxPickRegion> region = TGxPickRegion::Of(*selection, selection->NetXform());
  // Without a region to pick in, no entity is asked and the selection stays as it was.
  if (!region) return;
  TGxDLSelectionContext pick(selection, selection->GraphicsContext()->GetPrimAttrCtx(), *region);
  pick.SetSelector(selector);
  TGxDLSelectAction().Apply(&index, &pick);
}
