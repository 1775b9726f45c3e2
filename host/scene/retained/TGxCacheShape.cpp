/*
 * Keeps the pieces of a cached shape, faces, lines and points, and draws and picks them. A
 * TGxCacheLook turns the styles of a view into choices; Draw puts the passes in order, and
 * DrawPiece lays those choices over the style of a piece. Pick brings the region into the shape's
 * own space and collects at most one face hit and one line hit, which HandTo passes on as
 * selections. Forms for retained graphics and for the toolkit are derived from the triangles at
 * the first request and kept.
 */
#include "host/scene/retained/TGxCacheShape.h"

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/TGxQVRRenderItemData.h"
#include "host/modeler/meshes/MIxMeshData.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/scene/lists/TGxSharedArrays.h"
#include "host/scene/lists/TGxSilhouettes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/retained/TGxRetainedSceneNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

using Piece = TGxCacheShape::Piece;

bool IsFinite(float value) { return std::isfinite(value); }
// A NaN or an infinity survives addition, so one test of the sum covers all four. Finite values
// whose sum overflows fail too.
bool IsFinite(const GRxColor& c) { return IsFinite(c.red + c.green + c.blue + c.alpha); }
template <class Triple>
bool IsFinite(const Triple& triple) {
  return IsFinite(triple.x + triple.y + triple.z);
}
template <class T>
bool AreFinite(const std::vector<T>& values) {
  return std::ranges::all_of(values, [](const T& value) { return IsFinite(value); });
}

bool IsSoundStyle(const TGxCacheShape::Style& style) {
  constexpr double c_most = 1e4;
  // A NaN fails both comparisons, so sizes need no separate test for being finite.
  const auto isSize = [](double size) { return size >= 0 && size <= c_most; };
  for (const std::int32_t color :
       {GRxMaterial::Diffuse, GRxMaterial::Ambient, GRxMaterial::Emissive, GRxMaterial::Specular})
    if (!IsFinite(style.material.GetColor(color))) return false;
  // The depth priority is widened before abs, as the lowest integer has no positive counterpart.
  // It may run from -10000 to 10000.
  return IsFinite(style.material.GetShininess() + style.material.GetTransparency()) && isSize(style.lineStyle.width) &&
         isSize(style.lineStyle.scale) && std::ranges::all_of(style.lineStyle.dashes, isSize) &&
         isSize(style.markerScale) && isSize(std::abs(static_cast<double>(style.depthPriority)));
}

// Zero stands for the kinds that are drawn without indices.
std::size_t CornersOf(const Piece& piece) {
  return piece.kind == Piece::Triangles ? 3 : piece.kind == Piece::Lines ? 2 : 0;
}

// Half the length of the cross product: legs of 3 and 4 at a right angle give 12, so an area of 6.
// The indices must come in threes and lie within the points, as IsSound demands.
double AreaOf(const Piece& triangles) {
  double area = 0;
  for (std::size_t i = 0; i < triangles.indices.size(); i += 3) {
    const auto corner = [&](std::size_t k) { return OlGePoint3d(triangles.points[triangles.indices[i + k]]); };
    area += (corner(1) - corner(0)).crossProduct(corner(2) - corner(0)).length() / 2;
  }
  return area;
}

// The material that covers the largest area, summed over pieces whose materials are equal by
// value: red pieces of 2 and 3 win over a blue one of 4. A tie goes to the one met first. A shape
// without faces gets a default material, and one with a single face piece needs no areas.
GRxMaterial MainMaterialOf(const std::vector<Piece>& pieces) {
  const auto isFaces = [](const Piece& piece) { return piece.kind == Piece::Triangles; };
  const auto first = std::ranges::find_if(pieces, isFaces);
  if (first == pieces.end()) return {};
  if (std::none_of(first + 1, pieces.end(), isFaces)) return first->style.material;

  constexpr std::size_t c_candidates = 64;
  std::vector<std::pair<double, const GRxMaterial*>> areas;
  for (const Piece& piece : pieces) {
    if (!isFaces(piece)) continue;
    const auto known = std::ranges::find_if(areas, [&](const auto& a) { return *a.second == piece.style.material; });
    if (known != areas.end()) known->first += AreaOf(piece);
    else if (areas.size() < c_candidates) areas.emplace_back(AreaOf(piece), &piece.style.material);
  }
  return *std::ranges::max_element(areas, {}, [](const auto& a) { return a.first; })->second;
}

bool IsWanted(const Piece& piece, const TGxCacheLook& look) {
  return piece.kind == Piece::Triangles ? look.hasFaces : look.hasLines;
}

// Filters tell lines from faces by whether a colour or a material is set.
void SetStyle(GRxDrawTarget& target, const Piece& piece) {
  const TGxCacheShape::Style& style = piece.style;
  // A material equal to one made from its colour alone loses nothing when only the colour is set.
  const bool isPlain = piece.kind != Piece::Triangles && style.material == GRxMaterial(style.material.GetColor());
  if (isPlain) target.SetColor(style.material.GetColor());
  else target.SetMaterial(style.material);
  target.SetLineStyle(style.lineStyle);
  target.SetFaceCulling(style.faceCulling);
  target.SetDepthPriority(style.depthPriority);
  target.EnableLighting(style.isLit);
  target.EnableTransparency(style.isTransparent);
  // Depth test and depth writing are only switched off here; a piece that wants them keeps what
  // the target already has.
  if (!style.depthTest) target.EnableDepthTest(false);
  if (!style.depthModify) target.EnableDepthModify(false);
}

// Goes after SetStyle, whose colour and line style it replaces.
void SetLines(GRxDrawTarget& target, const TGxCacheLook& look, bool isHidden) {
  if (look.lineColor) {
    target.SetColor(*look.lineColor);
    target.EnableTransparency(look.lineColor->alpha < 1);
  }
  // Hidden lines prefer their own pattern and fall back to the common one.
  if (const auto dashes = isHidden && look.hiddenDashes ? look.hiddenDashes : look.dashes) {
    GRxLineStyle dashed(GRxLineStyle::Custom, 1);
    dashed.SetCustomPattern(1, *dashes);
    target.SetLineStyle(dashed);
  }
  if (!isHidden) return;
  // The hidden pass draws what lies behind the stored depth and leaves that depth alone, so the
  // visible pass that follows is still tested against the faces.
  target.SetDepthFunction(GRxDepthFunction::Farther);
  target.EnableDepthModify(false);
}

}  // namespace

TGxCacheLook TGxCacheLook::OfBodyIn(const TGxGraphicsContext& view) {
  TGxCacheLook look;
  const TGxVisualStyle* style = view.GetVisualStyle();
  const auto isOn = [&](std::uint32_t styles) { return view.IsRenderStyleOn(styles); };
  using Style = TGxRenderStyle;
  look.hasFaces = isOn(Style::Faces);
  look.hasLines = isOn(Style::Edges);
  // Faces that are not shaded, or are blank, still have to cover what lies behind them.
  look.onlyHides = !isOn(Style::Shaded) || isOn(Style::BlankFaces);

  // A caller with passes of its own says what each is about.
  if (isOn(Style::EdgesAndSilhouettes)) {
    look.hasSilhouettes = isOn(Style::Silhouettes);
  } else if (isOn(Style::EdgesOnly | Style::SilhouettesOnly)) {
    look.hasFaces = false;
    look.hasLines = isOn(Style::EdgesOnly);
    // In this case a pass is about either edges or silhouettes, not both.
    look.hasSilhouettes = !look.hasLines;
  } else if (style) {
    look.addsHiddenLines = isOn(Style::HiddenLines);
    // Line drawings get silhouettes even if the style does not ask for them, as a rounded face may
    // have no edge where it turns away. A view without a style keeps the defaults.
    look.hasSilhouettes =
        style->EnabledSilhouettes() || (look.hasLines && !isOn(Style::Shaded)) || look.addsHiddenLines;
    if (style->GetHiddenLinePattern()) look.hiddenDashes = style->GetHiddenLinePattern();
  }
  return look;
}

// Shaded in line drawings too.
TGxCacheLook TGxCacheLook::OfMeshIn(const TGxGraphicsContext& view) {
  TGxCacheLook look = OfBodyIn(view);
  look.onlyHides = look.addsHiddenLines = look.hasSilhouettes = false;
  return look;
}

// Drawing and picking read points by index without checks of their own and rely on these rules.
// Triangles and lines need whole groups of indices; other kinds must have none. Colours may be
// absent, one for each point, or one for each triangle or line: 6 indices of triangles allow 2
// colours.
bool TGxCacheShape::Piece::IsSound() const {
  const std::size_t corners = CornersOf(*this);
  if (kind > Markers || points.empty() || (corners ? indices.empty() || indices.size() % corners : !indices.empty()))
    return false;
  const bool colorsFit =
      colors.empty() || colors.size() == points.size() || (corners && colors.size() == indices.size() / corners);
  return colorsFit && (normals.empty() || normals.size() == points.size()) &&
         std::ranges::all_of(indices, [this](std::uint32_t index) { return index < points.size(); }) &&
         AreFinite(points) && AreFinite(normals) && AreFinite(colors) && IsSoundStyle(style);
}

struct TGxCacheShape::Retained {
  TGxRetainedSceneNode node;
  TGxQVRRenderItemData items;
};

// The main material is read from the member, since the parameter has been moved from. That needs
// m_pieces to be initialised first.
TGxCacheShape::TGxCacheShape(std::vector<Piece> pieces, const std::optional<BBox>& box)
    : m_pieces(std::move(pieces)), m_mainMaterial(MainMaterialOf(m_pieces)), m_derived(m_pieces.size()) {
  for (std::size_t i = 0; i < m_pieces.size(); ++i) {
    m_derived[i].box = TGxBoxOf(m_pieces[i].points);
    m_box.Extend(m_derived[i].box);
  }
  // A box from the caller replaces the sum, but the boxes of the pieces stay as computed, because
  // picks go by those.
  if (box) m_box = *box;
}

// Defined here, where Retained is complete.
TGxCacheShape::~TGxCacheShape() = default;

// --- Drawing ---------------------------------------------------------------------------------------------------------

void TGxCacheShape::Draw(TGxGraphicsContext& view, const TGxCacheLook& look) const {
  const auto drawPieces = [&](auto isMeant, bool isHidden) {
    for (std::size_t i = 0; i < m_pieces.size(); ++i)
      if (IsWanted(m_pieces[i], look) && isMeant(m_pieces[i])) DrawPiece(view, i, look, isHidden);
  };
  const auto isFaces = [](const Piece& piece) { return piece.kind == Piece::Triangles; };
  // Faces must fill the depth buffer before lines are tested against it. Hidden lines come next
  // and visible ones last, so that the visible ones end up on top. Without such needs the pieces
  // keep their stored order.
  if (look.onlyHides || look.addsHiddenLines) {
    drawPieces(isFaces, false);
    if (look.addsHiddenLines) drawPieces(std::not_fn(isFaces), true);
    drawPieces(std::not_fn(isFaces), false);
  } else {
    drawPieces([](const Piece&) { return true; }, false);
  }
  if (look.hasSilhouettes && look.addsHiddenLines) DrawSilhouettes(view, look, true);
  if (look.hasSilhouettes) DrawSilhouettes(view, look, false);
}

// The look's material replaces the main material only, unless it covers all faces: on a grey body
// with one red face, blue recolours the grey and leaves the red. Opacity comes last and so applies
// to both.
GRxMaterial TGxCacheShape::MaterialOf(const Piece& faces, const TGxCacheLook& look) const {
  const bool isCovered = look.material && (look.coversAllFaces || faces.style.material == m_mainMaterial);
  GRxMaterial material = isCovered ? *look.material : faces.style.material;
  if (look.opacity) material.SetTransparency(*look.opacity);
  return material;
}

// Goes by the same MaterialOf as DrawPiece, so the answer fits what is drawn. A transparency of 1
// counts as opaque.
bool TGxCacheShape::HasSeeThroughFaces(const TGxCacheLook& look) const {
  return std::ranges::any_of(m_pieces, [&](const Piece& piece) {
    return piece.kind == Piece::Triangles && MaterialOf(piece, look).GetTransparency() < 1;
  });
}

void TGxCacheShape::DrawPiece(TGxGraphicsContext& view, std::size_t index, const TGxCacheLook& look,
                              bool isHidden) const {
  const Piece& piece = m_pieces[index];
  GRxDrawTarget& target = *view.GetDrawTarget();
  const GRxPushedState state(&target);
  SetStyle(target, piece);
  GRxDrawTarget::Colors colors = piece.colors;

  if (piece.kind == Piece::Triangles) {
    const GRxMaterial material = MaterialOf(piece, look);
    // If nothing was replaced, the piece's own transparency setting stays in force.
    if (material != piece.style.material) {
      target.SetMaterial(material);
      target.EnableTransparency(material.GetTransparency() < 1);
    }
    // Colours of the piece would show through a material meant for all faces. A look that covers
    // just the main material leaves them.
    if (look.material && look.coversAllFaces) colors = {};
    if (look.showsBothSides) target.SetFaceCulling(GRxCulling::Off);
    if (look.onlyHides) target.SetDrawTo(GRxDrawTo::DepthOnly);
  } else {
    SetLines(target, look, isHidden);
    if (look.lineColor) colors = {};
  }

  // The shape must be owned by a shared_ptr, or shared_from_this throws.
  GRxGeometryResource shared(shared_from_this(), m_derived[index].box);
  switch (piece.kind) {
    case Piece::Triangles:
      return target.DrawIndexedMesh(piece.points, piece.indices, piece.normals, colors, {}, 0, -1, &shared);
    case Piece::Lines:
      return target.DrawLineSet(piece.points, piece.indices, piece.normals, colors, {}, 0, -1, &shared);
    case Piece::LineStrip:
      return target.DrawLineStrip(piece.points, piece.normals, colors, {}, {}, &shared);
    case Piece::Dots:
      return target.DrawPoints(piece.points, colors);
    case Piece::Markers:
      for (const GRxPoint3f& point : piece.points)
        target.DrawMarker3D(OlGePoint3d(point), piece.style.marker, piece.style.markerScale);
  }
}

void TGxCacheShape::DrawSilhouettes(TGxGraphicsContext& view, const TGxCacheLook& look, bool isHidden) const {
  GRxDrawTarget& target = *view.GetDrawTarget();
  const GRxPushedState state(&target);
  // Silhouettes look like the first piece of edges. Without one, the view picks a line colour to
  // suit the look's material or, failing that, the main one.
  const auto edges = std::ranges::find(m_pieces, Piece::Lines, &Piece::kind);
  if (edges != m_pieces.end()) SetStyle(target, *edges);
  else target.SetColor(view.LineColor(look.material.value_or(m_mainMaterial).GetColor()));
  SetLines(target, look, isHidden);
  const auto isEdges = [](const Piece& piece) { return piece.kind == Piece::Lines || piece.kind == Piece::LineStrip; };
  // Normals go along only when edges are drawn as well; otherwise the silhouettes are worked out
  // from points and indices alone.
  const bool onlySmooth = look.hasLines && std::ranges::any_of(m_pieces, isEdges);
  for (const Piece& piece : m_pieces)
    if (piece.kind == Piece::Triangles)
      TGxDrawSilhouettes(view, piece.points, piece.indices, onlySmooth ? piece.normals : GRxDrawTarget::Normals());
}

// --- Picking and cutting ---------------------------------------------------------------------------------------------

void TGxCacheShape::Pick(const TGxPickRegion& region, Hits& hits, const OlGeMatrix3d* place) const {
  // Moving the region once is cheaper than moving every point. The optional holds the moved region
  // for the length of the call; without a place the caller's own is used.
  std::optional<TGxPickRegion> moved;
  const TGxPickRegion& own = place ? moved.emplace(region.TransformedBy(place->inverse())) : region;
  // For an area one hit of either sort is enough, so the loop ends there; other regions try the
  // remaining pieces too.
  for (std::size_t i = 0; i < m_pieces.size() && !(own.IsArea() && (hits.face || hits.line)); ++i) {
    TGxPickRegion::Hit& hit = m_pieces[i].kind == Piece::Triangles ? hits.face : hits.line;
    // Only a hit from this very piece is moved out. After a miss the point is still that of an
    // earlier piece, and moving it again would misplace it.
    if (own.MayMeet(m_derived[i].box) && PickPiece(own, i, hit) && place) hit.point = *place * hit.point;
  }
}

bool TGxCacheShape::PickPiece(const TGxPickRegion& region, std::size_t index, TGxPickRegion::Hit& hit) const {
  const Piece& piece = m_pieces[index];
  TGxPickRuns& runs = m_derived[index].runs;
  if (piece.kind == Piece::Lines) return runs.HitCurves(region, piece.points, piece.indices, hit);
  if (piece.kind == Piece::LineStrip) return region.HitCurve(piece.points, hit);
  const auto at = [&](std::size_t point) { return OlGePoint3d(piece.points[point]); };
  bool isHit = false;
  if (piece.kind == Piece::Triangles) {
    runs.ForEachReached(region, piece.points, piece.indices, 3, [&](auto run) {
      // Indices come in threes, one triangle at a time. An area stops at its first hit. Otherwise
      // the tests go on, and |= makes the call even after a hit, where || would skip it.
      for (std::size_t k = 0; k < run.size() && !(isHit && region.IsArea()); k += 3)
        isHit |= region.HitTriangle(at(run[k]), at(run[k + 1]), at(run[k + 2]), hit, piece.style.faceCulling);
    });
  } else {
    for (std::size_t k = 0; k < piece.points.size(); ++k) isHit |= region.HitPoint(at(k), hit);
  }
  return isHit;
}

// Points arrive in the space that Pick left them in, and the net transform takes them on from
// there. Only the line hit can count as an edge.
void TGxCacheShape::Hits::HandTo(TGxSelectionContextBase& pick, bool areLinesEdges) const {
  if (face) pick.TakeHit(new TGxCachedSelection(pick.NetXform() * face.point, false));
  if (line) pick.TakeHit(new TGxCachedSelection(pick.NetXform() * line.point, areLinesEdges));
}

// Made once and then returned by reference, which holds as long as the shape does. Only triangles
// go in, with coordinates laid flat: 4 points become 12 numbers, and point 2 starts at position 6.
TGxCacheShape::Retained& TGxCacheShape::Retain() const {
  if (m_retained) return *m_retained;
  m_retained = std::make_unique<Retained>();
  for (const Piece& piece : m_pieces) {
    if (piece.kind != Piece::Triangles) continue;
    TGxQVRRenderItemData::Item& item = m_retained->items.items.emplace_back();
    item.indices = piece.indices;
    item.coordinates.reserve(3 * piece.points.size());
    for (const GRxPoint3f& point : piece.points)
      item.coordinates.insert(item.coordinates.end(), {point.x, point.y, point.z});
  }
  return *m_retained;
}

TGxQVRRenderItemData& TGxCacheShape::RenderItems() const { return Retain().items; }
TGxRetainedSceneNode& TGxCacheShape::RetainedNode() const { return Retain().node; }

// Joins the triangles of all face pieces into one body on the first call. It reads them from
// RenderItems, so the retained form comes into being too.
const QMTxBlendrixBody& TGxCacheShape::ForToolkit() const {
  if (m_forToolkit) return *m_forToolkit;
  MIxMeshData all;
  for (const TGxQVRRenderItemData::Item& item : RenderItems().items) all.Combine({item.coordinates, item.indices});
  m_forToolkit = std::make_unique<QMTxBlendrixBody>(nullptr);
  m_forToolkit->InitializeScan(all.GetValues(), all.GetIndices());
  return *m_forToolkit;
}
