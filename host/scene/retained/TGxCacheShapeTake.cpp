// Making a shape of the render list that a live node records.

#include "host/graphics/images/GRxFont.h"
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using Piece = TGxCacheShape::Piece;

// While it lives the view draws shaded faces with their edges, and nothing that depends on the camera.
class PlainManner {
 public:
  // The view's styles and visual style are saved by the member initialisers, before the body
  // changes either of them. Keep it that way: read any later, they would be the plain ones.
  explicit PlainManner(TGxGraphicsContext& view)
      : m_view(view), m_styles(view.RenderStyles()), m_visualStyle(view.GetVisualStyle()) {
    m_view.SetRenderStyle(~0u, false);
    m_view.SetRenderStyle(TGxRenderStyle::Faces | TGxRenderStyle::Edges | TGxRenderStyle::Shaded, true);
    m_view.SetVisualStyle(nullptr);
  }
  ~PlainManner() {
    // Clearing all bits first matters, since the next call only switches on the saved ones: Faces,
    // Edges and Shaded would otherwise stay on for a view that had them off.
    m_view.SetRenderStyle(~0u, false);
    m_view.SetRenderStyle(m_styles, true);
    m_view.SetVisualStyle(m_visualStyle);
    m_view.SectionState(0);
  }

 private:
  TGxGraphicsContext& m_view;
  std::uint32_t m_styles;
  const TGxVisualStyle* m_visualStyle;
};

// Answers the list's id; 0 or less without one.
std::int32_t Record(TGxSceneNode& node, TGxRenderContext& render) {
  // There are two ways to a list: the node may make its own while being realized, or else its
  // Render is caught in a list opened here. The pushed state ends with either return, and the
  // camera set below with it.
  TGxGraphicsContext& view = *render.GraphicsContext();
  const GRxPushedState state(view.GetDrawTarget());
  view.GetDrawTarget()->SetCamera(view.GetCamera());
  TGxRealizationContext realization(&render);
  realization.SetFlag(TGxRealizationContext::NoCapping | TGxRealizationContext::NoCullingWithoutLevel, true);
  realization.SetRealizeAction(TGxRealizationContext::Realize);
  node.RealizeNode(&realization);
  if (realization.GetRenderList() > 0) return realization.GetRenderList();

  // Destruction runs backwards, so the list is closed while the recording style is still set, and
  // both go before the state is popped. The id is read before that.
  const GCRenderStyleSetter recording(&view, TGxRenderStyle::RecordingList);
  const GRxOpenList list(view.GetDrawTarget());
  if (list.Id() > 0) node.Render(&render);
  return list.Id();
}

TGxCacheShape::Style StyleOf(const GRxPrimitive& primitive) {
  const GRxDrawState& state = *primitive.state;
  const bool isFaces = primitive.kind == GRxPrimitive::Triangles;
  // What has no meaning for a kind gets its default, because Join compares whole styles: two runs
  // of faces that differ only in the line style left in the state can still become one piece.
  return {.material = state.material,
          .lineStyle = isFaces ? GRxLineStyle() : state.lineStyle,
          .faceCulling = isFaces && !primitive.isNeverCulled ? state.faceCulling : GRxCulling::Off,
          .depthPriority = state.depthPriority,
          .marker = primitive.marker,
          .markerScale = primitive.scale,
          .isLit = state.isLit && primitive.kind != GRxPrimitive::Text,
          .isTransparent = state.isTransparent,
          .depthTest = state.depthTest,
          .depthModify = state.depthModify};
}

// Each letter's ink is laid out along the writing's two directions from the text's first point, so
// the text must have one. Indices count from the letter's own first point: after a letter of 40
// points, index 3 of the next one becomes 43.
void TakeLetters(const GRxPrimitive& text, Piece& piece) {
  const GRxPrimitive::Writing& writing = *text.writing;
  const OlGePoint3d origin = text.points.front();
  for (const GRxTextStyle::Letter& letter : GRxTextStyle(writing.style).Set(writing.text)) {
    const auto first = static_cast<std::uint32_t>(piece.points.size());
    for (const OlGePoint2d& point : letter.glyph->ink.points) {
      const OlGePoint2d at = letter.At(point);
      piece.points.emplace_back(origin + writing.direction * at.x + writing.up * at.y);
    }
    for (const std::uint32_t index : letter.glyph->ink.triangles) piece.indices.push_back(first + index);
  }
}

// Whether its colours, if any, are one a point, and not one a triangle or line.
bool HasColorsAtPoints(const auto& drawn) { return drawn.colors.size() == drawn.points.size(); }

// As many colours as points would be taken for theirs. One point more, which nothing uses, tells them apart.
void SetColorsApart(Piece& piece) {
  // A tetrahedron has 4 points and 4 triangles, so its 4 triangle colours would pass for point
  // colours; with a fifth point they no longer do. The normals grow too, to remain one a point.
  if (piece.colors.empty() || !HasColorsAtPoints(piece)) return;
  piece.points.push_back(piece.points.back());
  if (!piece.normals.empty()) piece.normals.push_back(piece.normals.back());
}

// Only the points that its sound triangles or lines use: many primitives may be slices of one array. Where there are
// fewer colours than triangles or lines, the last one holds for all others.
void TakeIndexed(const GRxPrimitive& primitive, std::size_t corners, Piece& piece) {
  constexpr std::uint32_t c_unused = ~0u;
  const std::size_t points = primitive.points.size();
  // The division drops an incomplete rest: 8 indices make 2 triangles.
  const std::size_t count = (primitive.indices.empty() ? points : primitive.indices.size()) / corners;
  const bool hasColorsAtPoints = HasColorsAtPoints(primitive);
  const auto isSound = [&](std::size_t point) {
    // The range is tested first, as the point is read right after. One infinite or NaN coordinate
    // spoils the sum, so a single test covers all three.
    return point < points &&
           std::isfinite(primitive.points[point].x + primitive.points[point].y + primitive.points[point].z);
  };
  // Where each source point went in the piece. Indices 10, 11, 12, 12, 11, 13 become 0, 1, 2, 2,
  // 1, 3 with four points copied, however long the source array is.
  std::vector<std::uint32_t> places(points, c_unused);

  for (std::size_t i = 0; i < count; ++i) {
    std::size_t from[3] = {};
    for (std::size_t k = 0; k < corners; ++k)
      from[k] = primitive.indices.empty() ? i * corners + k : primitive.indices[i * corners + k];
    // The whole triangle or line is judged before anything is added, so a bad corner leaves no
    // stray points, indices or colours behind.
    if (!std::ranges::all_of(std::span(from, corners), isSound)) continue;
    for (const std::size_t point : std::span(from, corners)) {
      if (places[point] == c_unused) {
        places[point] = static_cast<std::uint32_t>(piece.points.size());
        piece.points.push_back(primitive.points[point]);
        if (primitive.normals.size() == points) piece.normals.push_back(primitive.normals[point]);
        if (hasColorsAtPoints) piece.colors.push_back(primitive.colors[point]);
      }
      piece.indices.push_back(places[point]);
    }
    // The colour goes by the place in the source, not among those kept, so skipping a triangle
    // shifts no colours. With 2 colours for 5 triangles, the first takes colour 0 and the other
    // four colour 1.
    if (!hasColorsAtPoints && !primitive.colors.empty())
      piece.colors.push_back(primitive.colors[std::min(i, primitive.colors.size() - 1)]);
  }
  if (!hasColorsAtPoints) SetColorsApart(piece);
}

// Order and repeats are kept, since a strip is defined by them, and indices are resolved so that
// the piece needs none. An index out of range is passed over, which in a strip links its two
// neighbours. Colours are taken only when there is one a point.
void TakeInOrder(const GRxPrimitive& primitive, Piece& piece) {
  const std::size_t points = primitive.points.size();
  for (std::size_t i = 0; i < (primitive.indices.empty() ? points : primitive.indices.size()); ++i) {
    const std::size_t point = primitive.indices.empty() ? i : primitive.indices[i];
    if (point >= points) continue;
    piece.points.push_back(primitive.points[point]);
    if (primitive.colors.size() == points) piece.colors.push_back(primitive.colors[point]);
  }
}

// A thread or a decal: a face once more, above itself, of which only what a texture covers shows.
bool IsPictureOnFace(const GRxDrawState& state) {
  const bool isAsTheTextureSays = state.material.GetColor().alpha < 0;
  return isAsTheTextureSays && state.depthPriority > 0;
}

// Without points for what a shape does not hold: pictures, glyphs, clouds, what only hides or is hidden.
Piece PieceOf(const GRxPrimitive& primitive) {
  Piece piece;
  piece.style = StyleOf(primitive);
  if (primitive.view->drawTo != GRxDrawTo::ColorAndDepth ||
      primitive.state->depthFunction != GRxDepthFunction::NearerOrEqual)
    return piece;
  if (primitive.kind == GRxPrimitive::Marker && primitive.state->markers) return piece;
  switch (primitive.kind) {
    case GRxPrimitive::Triangles:
      if (!IsPictureOnFace(*primitive.state)) TakeIndexed(primitive, 3, piece);
      break;
    // The kind stays Triangles, as letters are filled shapes; StyleOf has made them unlit and
    // visible from both sides.
    case GRxPrimitive::Text:
      TakeLetters(primitive, piece);
      break;
    case GRxPrimitive::Lines:
      piece.kind = Piece::Lines;
      TakeIndexed(primitive, 2, piece);
      break;
    case GRxPrimitive::LineStrip:
      piece.kind = Piece::LineStrip;
      TakeInOrder(primitive, piece);
      break;
    case GRxPrimitive::Dots:
    case GRxPrimitive::Marker:
      piece.kind = primitive.kind == GRxPrimitive::Dots ? Piece::Dots : Piece::Markers;
      TakeInOrder(primitive, piece);
      break;
    default:
      break;
  }
  return piece;
}

void Move(Piece& piece, const OlGeMatrix3d& matrix) {
  if (matrix == OlGeMatrix3d::kIdentity) return;
  OlGePoint3d origin;
  OlGeVector3d x, y, z;
  matrix.getCoordSystem(origin, x, y, z);
  // Normals need the inverse transpose, which these cross products give up to a factor that
  // normalizing removes. With x doubled, normal (1, 1, 0) becomes (1, 2, 0), still square to the
  // edge (1, -1, 0), now (2, -1, 0). In a mirroring matrix that factor is negative, hence the sign
  // below.
  const OlGeVector3d yz = y.crossProduct(z), zx = z.crossProduct(x), xy = x.crossProduct(y);
  const bool mirrors = x.dotProduct(yz) < 0;
  for (GRxPoint3f& point : piece.points) point = GRxPoint3f(matrix * OlGePoint3d(point));
  for (GRxVector3f& n : piece.normals)
    n = GRxVector3f(((yz * n.x + zx * n.y + xy * n.z) * (mirrors ? -1 : 1)).normalize());
  if (!mirrors || piece.kind != Piece::Triangles) return;
  // Mirroring turns the winding round, and culling would then drop the wrong side. Swapping two
  // corners, 0, 1, 2 to 1, 0, 2, turns it back; the order of triangles, and so of their colours,
  // stays.
  for (std::size_t i = 0; i < piece.indices.size(); i += 3) std::swap(piece.indices[i], piece.indices[i + 1]);
}

// Only neighbours are joined: the order of drawing shows wherever things are see-through or equally deep.
bool Join(Piece& last, const Piece& next) {
  // Strips are left alone, as joining would draw a line from the end of one to the start of the
  // next. Normals and colours must be present in both or in neither, and colours must count the
  // same thing, or the joined arrays could not be read in one way.
  if (next.kind == Piece::LineStrip || last.kind != next.kind || last.style != next.style ||
      last.normals.empty() != next.normals.empty() || last.colors.empty() != next.colors.empty() ||
      HasColorsAtPoints(last) != HasColorsAtPoints(next))
    return false;
  // Taken before the points are appended: behind 4 points, indices 0, 1, 2 become 4, 5, 6.
  const auto before = static_cast<std::uint32_t>(last.points.size());
  for (const std::uint32_t index : next.indices) last.indices.push_back(before + index);
  last.points.insert(last.points.end(), next.points.begin(), next.points.end());
  last.normals.insert(last.normals.end(), next.normals.begin(), next.normals.end());
  last.colors.insert(last.colors.end(), next.colors.begin(), next.colors.end());
  // Two pieces that were each clear can add up to a tie: 6 points with 8 triangle colours and 4
  // points with 2 make 10 of both.
  if (!HasColorsAtPoints(next)) SetColorsApart(last);
  return true;
}

std::vector<Piece> PiecesOf(const std::vector<GRxPrimitive>& list, const OlGeMatrix3d& worldToLeaf) {
  std::vector<Piece> pieces;
  for (const GRxPrimitive& primitive : list) {
    Piece piece = PieceOf(primitive);
    // Each primitive carries the matrix it was recorded under; this takes its points from there
    // into the leaf's frame, so that neighbours can be joined whatever their matrices were.
    Move(piece, worldToLeaf * primitive.state->modelingMatrix);
    if (piece.IsSound() && (pieces.empty() || !Join(pieces.back(), piece))) pieces.push_back(std::move(piece));
  }
  return pieces;
}

// Turning a box there and back would make it grow. None for a node that has a box only in a view.
std::optional<BBox> OwnBox(TGxSceneNode& node, TGxSceneContext& context) {
  const bool isPlaced = context.NetXform() != OlGeMatrix3d::kIdentity;
  // Without a context the box comes in the node's own frame. Where the path moves nothing the two
  // frames agree, and the context may be given.
  const BBox box = node.BoundingBox(isPlaced ? nullptr : &context);
  if (isPlaced && box.IsEmpty() && !node.BoundingBox(&context).IsEmpty()) return {};
  // A box that is not finite becomes an empty one, which is not the same as none: only for none
  // does the shape measure its points.
  return TGxDataUtil::IsBBoxFinite(box) ? box : BBox();
}

}  // namespace

std::shared_ptr<const TGxCacheShape> TGxCacheShape::Take(const TGxScenePath& leaf, TGxGraphicsContext& view) {
  TGxSceneNode* node = leaf.Top().GetTarget();
  GRxDrawTarget* bottom = view.GetDrawTarget();
  while (bottom->GetTarget()) bottom = bottom->GetTarget();
  // The list is read back as primitives, which takes a GRxStateTarget at the bottom of the chain
  // of targets.
  auto* lists = dynamic_cast<GRxStateTarget*>(bottom);
  if (!node || !lists) return nullptr;

  // Pushed ahead of the path at the highest priority, so that a hidden leaf gets its shape as
  // well.
  const SmartPtr<TGxSceneVisibilityAttr> shown = new TGxSceneVisibilityAttr(true);
  shown->SetPriority(std::numeric_limits<std::int32_t>::max());
  TGxAttributeStack showing;
  showing.Push(shown);
  // Compiling and rendering must see the same attributes and path, so both contexts are set up
  // here.
  const auto enter = [&](TGxSceneContext& context) {
    context.PushAttributes(showing);
    for (const RSeRef<TGxSceneNode>& step : leaf) context.Push(step);
  };

  const PlainManner manner(view);
  TGxCompileContext compile(&view);
  enter(compile);
  node->PreCompile(&compile);
  node->Compile(&compile);
  view.SectionState(0);
  TGxRenderContext render(&view);
  enter(render);
  render.SetCompiledAttribute(compile.CompiledAttribute());

  const std::int32_t id = Record(*node, render);
  const std::vector<GRxPrimitive>* list = lists->FindList(id);
  if (!list) return nullptr;
  // The pieces are copies, and must be made before the list they are read from is deleted.
  std::vector<Piece> pieces = PiecesOf(*list, render.NetXform().inverse());
  view.GetDrawTarget()->DeleteList(id);
  if (pieces.empty()) return nullptr;
  return std::make_shared<const TGxCacheShape>(std::move(pieces), OwnBox(*node, render));
}
