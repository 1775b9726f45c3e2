/*
 * Turns drawing calls into primitives that carry the state and view they were drawn with. Setters
 * go through ChangeState() and ChangeView(), which copy what is shared, so earlier primitives and
 * pushed entries keep their values. Draw() emits a primitive at once, or keeps it in the innermost
 * open list; Replay() later sends a list the same way, with the current view filled in where the
 * list set none of its own. Operations are also reported through Note(), at a moment that decides
 * which state a recorder sees.
 */
#include "host/graphics/targets/GRxStateTarget.h"

#include "host/geometry/BBox.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxCallText.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/graphics/targets/GRxOffScreen.h"
#include "host/graphics/targets/GRxRoundedPoints.h"
#include "host/graphics/values/GRxChangeData.h"
#include "host/graphics/values/GRxCurveCache.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/graphics/values/GRxGeometryResource.h"
#include "host/graphics/values/GRxPointCloud.h"

#include <algorithm>
#include <array>
#include <limits>

namespace {

constexpr std::int32_t c_largestSide = 16384;  // of an off-screen picture

// Far points are stored relative to the first one, and the matrix makes up for it: with a first
// point at x = 5000, a point at 5003 is kept as 3 and the matrix shifts by 5000. The state is
// copied because the target and other primitives share the original.
GRxPrimitive Placed(const GRxRoundedPoints& points, GRxPrimitive primitive) {
  if (!points.AreFar()) return primitive;
  const auto state = std::make_shared<GRxDrawState>(*primitive.state);
  state->modelingMatrix = points.Placed(state->modelingMatrix);
  primitive.state = state;
  return primitive;
}

// Takes along all that is needed later, since the ids are borrowed and the context may die. Its
// address stays for comparison in UnApplyLogicalContext().
GRxStateTarget::Context Copied(GRxLogicalContext& context) {
  GRxStateTarget::Context copy{context.GetKind(), context.GetName(), {}, &context};
  if (copy.kind == GRxLogicalContext::DeferredItems) {
    if (const void* ids = context.GetInterface()) copy.ids = *static_cast<const std::vector<std::uint32_t>*>(ids);
  }
  return copy;
}

// A camera that looks straight down on the box and shows just that.
GRxWorldCamera Above(const BBox& box) {
  const OlGePoint3d centre = box.Center();
  const double halfWidth = (box.max.x - box.min.x) / 2, halfHeight = (box.max.y - box.min.y) / 2;
  // The margin is a thousandth of the depth, but at least 0.001: a box 2000 deep gets the limits 2
  // and -2002, a flat one 0.001 and -0.001. Without it the top and bottom faces would lie exactly
  // on the limits.
  const double depth = box.max.z - box.min.z, margin = std::max(depth, 1.0) * 1e-3;  // flat boxes need some, too
  GRxWorldCamera camera;
  camera.SetPositionTargetUpVector({centre.x, centre.y, box.max.z}, {centre.x, centre.y, box.max.z - 1},
                                   OlGeVector3d::kYAxis);
  camera.SetFieldOfView(-halfWidth, halfWidth, -halfHeight, halfHeight);
  camera.SetDepthLimits(margin, -depth - margin);
  return camera;
}

}  // namespace

template <class... A>
void GRxStateTarget::Note(const char* operation, const A&... arguments) {
  // The text is built for recorders alone; other targets pay just for the test.
  if (Records()) Record(operation, GRxCallText(arguments...));
}

GRxStateTarget::GRxStateTarget(GRxDevice* device) : m_device(device) {
  // A device that is no display, or none at all, gives a viewport of 1000 by 1000. That of a
  // display is moved to the origin: pixels 100 to 900 become 0 to 800.
  const auto* display = dynamic_cast<const GRxDisplay*>(device);
  m_view->viewport =
      display ? CRect(0, 0, display->GetRect().Width(), display->GetRect().Height()) : CRect(0, 0, 1000, 1000);
  answers.tileExtent = m_view->viewport;
}

GRxStateTarget::~GRxStateTarget() = default;

// State and view are shared by everything drawn with them: whoever changes them first gets a copy of his own.
GRxDrawState& GRxStateTarget::ChangeState() {
  // A count of 1 means that this target is the sole holder, so several setters in a row cost at
  // most one copy. Do not keep the reference beyond a Push() or a draw: from then on the object is
  // shared, and writing to it would change what was drawn before.
  if (m_state.use_count() > 1) m_state = std::make_shared<GRxDrawState>(*m_state);
  return *m_state;
}

GRxDrawView& GRxStateTarget::ChangeView(std::uint32_t parts) {
  if (m_view.use_count() > 1) m_view = std::make_shared<GRxDrawView>(*m_view);
  // Parts set while a list is open are marked as the list's own. Replay() takes the unmarked ones
  // from the view that is current when the list is drawn, so a setter that passes the wrong part
  // would lose its effect there.
  if (!m_open.empty()) m_view->ownParts |= parts;
  return *m_view;
}

// Stores two pointers and a count, which is cheap, as the next setter makes the copy. The masks
// are just noted: Pop() brings back state and view as a whole, whatever they say.
void GRxStateTarget::Push(std::uint32_t mask, std::uint32_t mask2) {
  m_pushed.push_back({m_state, m_view, m_contexts.size()});
  Note("Push", GRxHex{mask}, GRxHex{mask2});
}

void GRxStateTarget::Pop(std::int32_t*) {
  if (m_pushed.empty()) return Note("Pop", "unbalanced");
  Pushed& last = m_pushed.back();
  m_state = std::move(last.state);
  m_view = std::move(last.view);
  // Contexts may have been unapplied since the Push(). With 3 then and 2 now it must stay at 2, or
  // resize() would add an empty one; with 4 now, the last one goes.
  m_contexts.resize(std::min(m_contexts.size(), last.contexts));
  m_pushed.pop_back();
  Note("Pop");
}

void GRxStateTarget::SetCamera(const GRxCamera& camera) {
  ChangeView(GRxDrawView::Camera).camera = GRxWorldCamera(camera);
  Note("SetCamera", camera);
}

void GRxStateTarget::SetModelingMatrix(const OlGeMatrix3d& matrix) {
  ChangeState().modelingMatrix = matrix;
  Note("SetModelingMatrix", matrix);
}

void GRxStateTarget::SetViewport(const CRect& pixels) {
  ChangeView(GRxDrawView::Viewport).viewport = pixels;
  Note("SetViewport", pixels);
}

void GRxStateTarget::SetLineStyle(const GRxLineStyle& style) {
  ChangeState().lineStyle = style;
  Note("SetLineStyle", style);
}

void GRxStateTarget::SetColor(const GRxColor& color) {
  GRxDrawState& state = ChangeState();
  state.color = color;
  // The color becomes the material too, so a SetColor() after a SetMaterial() discards that
  // material, while the other order keeps both.
  state.material = GRxMaterial(color);
  Note("SetColor", color);
}

void GRxStateTarget::SetMaterial(const GRxMaterial& material) {
  ChangeState().material = material;
  Note("SetMaterial", material);
}

void GRxStateTarget::SetFaceCulling(std::int32_t mode) {
  ChangeState().faceCulling = mode;
  Note("SetFaceCulling", mode);
}

void GRxStateTarget::EnableDepthTest(bool on) {
  ChangeState().depthTest = on;
  Note("EnableDepthTest", on);
}

void GRxStateTarget::EnableDepthModify(bool on) {
  ChangeState().depthModify = on;
  Note("EnableDepthModify", on);
}

void GRxStateTarget::SetDepthFunction(std::int32_t function) {
  ChangeState().depthFunction = function;
  Note("SetDepthFunction", function);
}

void GRxStateTarget::SetDepthPriority(std::int32_t priority) {
  ChangeState().depthPriority = priority;
  Note("SetDepthPriority", priority);
}

void GRxStateTarget::SetDepthRange(double nearest, double farthest) {
  GRxDrawState& state = ChangeState();
  state.nearest = nearest;
  state.farthest = farthest;
  Note("SetDepthRange", nearest, farthest);
}

void GRxStateTarget::SetMarkerStyle(GRxMarkerStyle* style) {
  // The style is copied, so the caller may change or delete it without touching markers already
  // drawn. Null takes the style away.
  ChangeState().markers = style ? std::make_shared<const GRxMarkerStyle>(*style) : nullptr;
  Note("SetMarkerStyle", style != nullptr);
}

void GRxStateTarget::SetDrawTo(std::int32_t mode) {
  ChangeView(GRxDrawView::DrawTo).drawTo = mode;
  Note("SetDrawTo", mode);
}

void GRxStateTarget::EnableTexture(bool on, GRxImage* image, bool flag) {
  GRxDrawState& state = ChangeState();
  // Cleared first, so that switching off, a null image and an invalid one all end without a
  // texture. The new one shares the pixels and copies the modes, and does not point to the image
  // itself.
  state.texture = nullptr;
  if (on && image && image->IsValid()) {
    state.texture = std::make_shared<const GRxDrawTexture>(
        GRxDrawTexture{{image->SharedPixels(), image->GetWidth(), image->GetHeight()},
                       image->SharedSmallerPictures(),
                       image->GetCoordinateModeU(),
                       image->GetCoordinateModeV(),
                       image->GetTextureMode() == GRxImage::Replace,
                       image->GetTolerance()});
  }
  Note("EnableTexture", on, image != nullptr, flag);
}

// Units serve reflections of the surroundings, which are not drawn.
void GRxStateTarget::EnableTexture(std::int32_t unit, bool on, GRxImage* image) {
  Note("EnableTexture", unit, on, image != nullptr);
}

void GRxStateTarget::SetTextureMatrix(const OlGeMatrix3d& matrix) {
  ChangeState().textureMatrix = matrix;
  Note("SetTextureMatrix", matrix);
}

void GRxStateTarget::SetTextureCoordinateSet(std::int32_t set) {
  ChangeState().textureCoordinateSet = set;
  Note("SetTextureCoordinateSet", set);
}

void GRxStateTarget::EnableTransparency(bool on) {
  ChangeState().isTransparent = on;
  Note("EnableTransparency", on);
}

// There is one way of blending, so both factors are only noted.
void GRxStateTarget::SetBlendedTransparency(std::int32_t source, std::int32_t destination) {
  ChangeState().transparencyType = GRxTransparency::Blends;
  Note("SetBlendedTransparency", source, destination);
}

void GRxStateTarget::EnableClipping(bool on) {
  ChangeView(GRxDrawView::Clipping).isClipping = on;
  Note("EnableClipping", on);
}

void GRxStateTarget::SetClipRegion(const CRect& pixels) {
  ChangeView(GRxDrawView::Clipping).clipRegion = pixels;
  Note("SetClipRegion", pixels);
}

void GRxStateTarget::EnableLighting(bool on) {
  ChangeState().isLit = on;
  Note("EnableLighting", on);
}

void GRxStateTarget::AddLight(const GRxLight& light) {
  ChangeView(GRxDrawView::Lights).lights.push_back(light);
  Note("AddLight", light.space, light.diffuse, light.direction);
}

void GRxStateTarget::AddSlicingPlanes(std::span<const OlGePlane> planes, bool all) {
  // Each call stays a group with its own rule for combining its planes, and groups add up until
  // Pop() brings back the former view. An empty call adds no group and does not mark slicing as
  // the list's own.
  if (!planes.empty()) ChangeView(GRxDrawView::Slicing).slices.push_back({{planes.begin(), planes.end()}, all});
  Note("AddSlicingPlanes", planes, all);
}

std::int32_t GRxStateTarget::GetActiveSlicingPlanes() {
  std::size_t count = 0;
  for (const GRxDrawView::Slice& slice : m_view->slices) count += slice.planes.size();
  return static_cast<std::int32_t>(count);
}

void GRxStateTarget::ApplyLogicalContext(GRxLogicalContext* context) {
  if (!context) return;
  if (GRxIsContextCode(context)) {
    return Note("ApplyLogicalContext", static_cast<std::int32_t>(reinterpret_cast<std::uintptr_t>(context)));
  }
  Context copy = Copied(*context);
  Note("ApplyLogicalContext", copy.name, copy.kind, copy.ids);
  // A new set of deferred ids replaces the former one instead of joining it. Contexts of other
  // kinds may be nested and stay.
  if (copy.kind == GRxLogicalContext::DeferredItems)
    std::erase_if(m_contexts, [&](const Context& c) { return c.kind == copy.kind; });
  m_contexts.push_back(std::move(copy));
}

// Destructors call it, and a name takes memory: mostly the very object is found before anybody asks for that.
void GRxStateTarget::UnApplyLogicalContext(GRxLogicalContext* context) {
  if (!context || GRxIsContextCode(context)) return;
  if (Records()) {
    const Context gone = Copied(*context);
    Note("UnApplyLogicalContext", gone.name, gone.kind, gone.ids);
  }
  // Searches from the end, so of several equal contexts the one applied last goes. The name is
  // compared just where the address differs and the kind agrees.
  const auto found = std::find_if(m_contexts.rbegin(), m_contexts.rend(), [&](const Context& c) {
    return c.applied == context || (c.kind == context->GetKind() && c.name == context->GetName());
  });
  // A reverse iterator's base lies one element behind it: with A, B, C and C found, found.base()
  // is the end, and std::next(found).base() is C.
  if (found != m_contexts.rend()) m_contexts.erase(std::next(found).base());
}

void GRxStateTarget::SetOwnParts(std::uint32_t parts, std::size_t outerSlices) {
  // Leaves early because ChangeView() would copy a shared view for nothing. The 0 below adds no
  // mark, so the parts set here are exactly those asked for.
  if (m_view->ownParts == parts && m_view->outerSlices == outerSlices) return;
  GRxDrawView& view = ChangeView(0);
  view.ownParts = parts;
  view.outerSlices = outerSlices;
}

// With the room for EndList, which destructors call. After the highest id it begins again with those that are free.
std::int32_t GRxStateTarget::BeginList() {
  m_open.reserve(m_open.size() + 1);
  // Ids run from 1 to the maximum and never take 0: after 7 comes 8, after the maximum comes 1. An
  // id counts as taken from here on, with an empty list, so drawing a list that is still open
  // draws nothing.
  do m_lastList = m_lastList % std::numeric_limits<std::int32_t>::max() + 1;
  while (!m_lists.try_emplace(m_lastList).second);
  // The marks of the outer list are put aside and the new one starts without any. The count of
  // slices tells which were there before: with 2 active now, the list's own begin at index 2.
  List list{m_lastList, m_view->ownParts, m_view->outerSlices, {}};
  SetOwnParts(0, m_view->slices.size());
  m_open.push_back(std::move(list));
  Note("BeginList", m_lastList);
  return m_lastList;
}

void GRxStateTarget::EndList() {
  if (m_open.empty()) return Note("EndList", "unbalanced");
  List& list = m_open.back();
  // What an inner list sets stays set after it, so the outer list has to count it among its own
  // parts as well. When the outermost list ends, no marks remain.
  const std::uint32_t parts = m_open.size() > 1 ? m_view->ownParts | list.outerParts : 0;
  SetOwnParts(parts, list.outerSlices);
  Note("EndList", list.id);
  // The list is moved out before pop_back() destroys it. If the id was deleted while the list was
  // open, this enters it again.
  m_lists[list.id] = std::move(list.primitives);
  m_open.pop_back();
}

void GRxStateTarget::DrawList(std::int32_t id) {
  Note("DrawList", id);
  Replay(id, nullptr);
}

void GRxStateTarget::DrawMovedList(std::int32_t id, const OlGeMatrix3d& movement) {
  Note("DrawMovedList", id, movement);
  Replay(id, &movement);
}

// Draws a list with the present view, and moved if a movement is given; an unknown id draws
// nothing. An open list collects in m_open and not in m_lists, so the vector walked here does not
// grow meanwhile.
void GRxStateTarget::Replay(std::int32_t id, const OlGeMatrix3d* movement) {
  const auto found = m_lists.find(id);
  if (found == m_lists.end()) return;
  ++m_activity.drawn;
  const View current = m_view;
  View merged, mergedFrom;  // neighbours mostly share their view
  for (const GRxPrimitive& primitive : found->second) {
    const bool hasOwnParts = primitive.view->ownParts;
    // Merging costs a new view, so the last one is used again while the primitives come with the
    // same view: 50 neighbours that share theirs need one merge.
    if (hasOwnParts && primitive.view != mergedFrom) {
      merged = std::make_shared<const GRxDrawView>(primitive.view->Over(*current, movement));
      mergedFrom = primitive.view;
    }
    const View& view = hasOwnParts ? merged : current;
    // The direct way copies nothing and leaves the movement to Emit(). An open list or a recorder
    // needs a primitive that stands by itself, with view and movement worked in.
    if (m_open.empty() && !Records()) {
      Emit(primitive, view, movement);
    } else {
      GRxPrimitive copy = primitive;
      copy.view = view;
      if (movement) {
        auto moved = std::make_shared<GRxDrawState>(*primitive.state);
        // The movement stands on the left, so it acts in the world, after the primitive's own
        // matrix. The other order would move along the axes of the model. The state is copied
        // first, because the stored list must stay as it is.
        moved->modelingMatrix = *movement * moved->modelingMatrix;
        copy.state = moved;
      }
      Draw(copy);
    }
  }
}

void GRxStateTarget::DeleteList(std::int32_t id) {
  m_lists.erase(id);
  Note("DeleteList", id);
}

const std::vector<GRxPrimitive>* GRxStateTarget::FindList(std::int32_t id) const {
  const auto found = m_lists.find(id);
  return found == m_lists.end() ? nullptr : &found->second;
}

void GRxStateTarget::ApplyRealizationList(GRxChangeData& changes) {
  Note("ApplyRealizationList", changes.slicingOp, changes.modifyList, changes.list);
  const std::vector<GRxPrimitive>* list = FindList(changes.modifyList);
  // Answers just the request for colors, from the first primitive. With an unknown or empty list
  // the caller's colors stay as they were.
  if (changes.slicingOp == GRxChangeData::ReadColors && list && !list->empty())
    changes.colors = list->front().state->material;
}

void GRxStateTarget::Draw(const GRxPrimitive& primitive) {
  ++m_activity.drawn;
  if (m_open.empty()) return Emit(primitive, primitive.view, nullptr);
  GRxPrimitive kept = primitive;
  // Keep() is needed before storing: the arrays often belong to the caller or to a local variable,
  // as in DrawLine(), and are gone when the call returns.
  kept.Keep();
  m_open.back().primitives.push_back(std::move(kept));
}

GRxPrimitive GRxStateTarget::Start(GRxPrimitive::EKind kind, Points points, Indices indices, Normals normals,
                                   Colors colors, TexCoords texCoords, const GRxGeometryResource* resource) const {
  GRxPrimitive primitive;
  primitive.kind = kind;
  // From here the primitive holds state and view too, which makes the next setter copy them. The
  // arrays are still the caller's.
  primitive.state = m_state;
  primitive.view = m_view;
  primitive.points = points;
  primitive.indices = indices;
  primitive.normals = normals;
  primitive.colors = colors;
  primitive.texCoords = texCoords;
  if (resource && resource->arrays) {
    primitive.arrays = resource->arrays;
    primitive.bounds = resource->bounds;
  }
  return primitive;
}

// The range is not used: the primitive spans the whole arrays, here as in the three calls that
// follow.
void GRxStateTarget::DrawIndexedMesh(Points points, Indices triangles, Normals normals, Colors colors,
                                     TexCoords texCoords, std::int32_t, std::int32_t, GRxGeometryResource* resource) {
  Note("DrawIndexedMesh", points.size(), triangles.size());
  Draw(Start(GRxPrimitive::Triangles, points, triangles, normals, colors, texCoords, resource));
}

void GRxStateTarget::DrawTriMesh(Points points, Indices triangles, Normals normals, Colors colors, TexCoords texCoords,
                                 std::int32_t, std::int32_t, GRxGeometryResource* resource) {
  Note("DrawTriMesh", points.size(), triangles.size());
  Draw(Start(GRxPrimitive::Triangles, points, triangles, normals, colors, texCoords, resource));
}

void GRxStateTarget::DrawLineSet(Points points, Indices segments, Normals normals, Colors colors, TexCoords texCoords,
                                 std::int32_t, std::int32_t, GRxGeometryResource* resource) {
  Note("DrawLineSet", points.size(), segments.size());
  Draw(Start(GRxPrimitive::Lines, points, segments, normals, colors, texCoords, resource));
}

void GRxStateTarget::DrawLineMesh(Points points, Indices segments, Normals normals, Colors colors, TexCoords texCoords,
                                  std::int32_t, std::int32_t, GRxGeometryResource* resource) {
  Note("DrawLineMesh", points.size(), segments.size());
  Draw(Start(GRxPrimitive::Lines, points, segments, normals, colors, texCoords, resource));
}

void GRxStateTarget::DrawLineStrip(Points points, Normals normals, Colors colors, TexCoords texCoords, Indices indices,
                                   GRxGeometryResource* resource) {
  Note("DrawLineStrip", points.size(), indices.size());
  Draw(Start(GRxPrimitive::LineStrip, points, indices, normals, colors, texCoords, resource));
}

void GRxStateTarget::DrawLine(const OlGePoint3d& from, const OlGePoint3d& to) {
  Note("DrawLine", from, to);
  // Has to be a named variable: the primitive refers to its points until Draw() returns.
  const GRxRoundedPoints ends(std::array{from, to});
  Draw(Placed(ends, Start(GRxPrimitive::LineStrip, ends.points)));
}

void GRxStateTarget::DrawTriFan(Points points, Normals normals, Colors colors, TexCoords texCoords, Indices indices,
                                GRxGeometryResource*) {
  Note("DrawTriFan", points.size(), indices.size());
  const std::size_t corners = indices.empty() ? points.size() : indices.size();
  const auto corner = [&](std::size_t i) { return indices.empty() ? static_cast<std::uint32_t>(i) : indices[i]; };
  std::vector<std::uint32_t> triangles;
  // Five corners give the triangles 0 1 2, 0 2 3 and 0 3 4. With fewer than three nothing is
  // drawn, though the call is noted. Without indices the corners are numbered in the order of the
  // points.
  for (std::size_t i = 2; i < corners; ++i) triangles.insert(triangles.end(), {corner(0), corner(i - 1), corner(i)});
  if (!triangles.empty()) Draw(Start(GRxPrimitive::Triangles, points, triangles, normals, colors, texCoords));
}

void GRxStateTarget::DrawTriangles(std::span<const OlGePoint3d> points, Normals normals, Colors colors,
                                   TexCoords texCoords, GRxGeometryResource*) {
  Note("DrawTriangles", points.size());
  const GRxRoundedPoints corners(points);
  GRxPrimitive primitive =
      Placed(corners, Start(GRxPrimitive::Triangles, corners.points, {}, normals, colors, texCoords));
  // Set for this primitive alone, so the culling mode in the shared state stays as the caller left
  // it.
  primitive.isNeverCulled = true;
  Draw(primitive);
}

void GRxStateTarget::DrawCurve(const OlGeCurve3d* curve, double width, GRxGeometryResource*) {
  if (!curve) return;
  Note("DrawCurve", width);
  // The sampled points are a temporary, which is enough since they are copied in the constructor.
  // The width is noted and goes no further.
  const GRxRoundedPoints points(GRxSampleCurve(*curve));
  Draw(Placed(points, Start(GRxPrimitive::LineStrip, points.points)));
}

void GRxStateTarget::DrawCurve(const GRxCurveCache& curve, GRxGeometryResource*) {
  Note("DrawCurve", curve.Points().size());
  const GRxRoundedPoints points(curve.Points());
  Draw(Placed(points, Start(GRxPrimitive::LineStrip, points.points)));
}

void GRxStateTarget::DrawMarker2D(const OlGePoint3d& point, std::int32_t image, float scale, bool) {
  DrawMarker("DrawMarker2D", point, image, scale);
}

void GRxStateTarget::DrawMarker3D(const OlGePoint3d& point, std::int32_t image, float scale, bool) {
  DrawMarker("DrawMarker3D", point, image, scale);
}

// Serves both marker calls, which differ here just by the name that is noted; their last argument
// is dropped.
void GRxStateTarget::DrawMarker(const char* operation, const OlGePoint3d& point, std::int32_t image, float scale) {
  Note(operation, point, image, scale);
  const GRxRoundedPoints at({&point, 1});
  GRxPrimitive primitive = Placed(at, Start(GRxPrimitive::Marker, at.points));
  primitive.marker = image;
  primitive.scale = scale;
  Draw(primitive);
}

void GRxStateTarget::DrawPoints(Points points, Colors colors) {
  Note("DrawPoints", points.size());
  Draw(Start(GRxPrimitive::Dots, points, {}, {}, colors));
}

void GRxStateTarget::DrawText(const OlGePoint3d& origin, const OlGeVector3d& direction, const OlGeVector3d& up,
                              const WString& text, const GRxTextStyle& style) {
  Note("DrawText", origin, direction, up, text);
  const GRxRoundedPoints at({&origin, 1});
  GRxPrimitive primitive = Placed(at, Start(GRxPrimitive::Text, at.points));
  // The lengths of both directions are taken out, so they turn the text but do not scale it.
  const OlGeVector3d along = OlGeVector3d(direction).normalize(), upwards = OlGeVector3d(up).normalize();
  primitive.writing =
      std::make_shared<const GRxPrimitive::Writing>(GRxPrimitive::Writing{text, along, upwards, style.GetTemplate()});
  if (const BBox box = style.Box(text); !box.IsEmpty()) {
    // All four corners count, because the text may be turned: a box of 10 by 2 written along the y
    // axis, with up along -x, spans x from -2 to 0 and y from 0 to 10. Like the stored point, the
    // bounds are relative to the start.
    for (const double x : {box.min.x, box.max.x}) {
      for (const double y : {box.min.y, box.max.y})
        primitive.bounds.Extend(origin - at.start + along * x + upwards * y);
    }
  }
  Draw(primitive);
}

void GRxStateTarget::DrawRawPointCloudBuffer(const void* records, std::uint32_t count, bool full) {
  Note("DrawRawPointCloudBuffer", count, full);
  GRxPrimitive primitive = Start(GRxPrimitive::Cloud, {});
  // The records must be laid out as CloudPoint, since they are cast and not converted. Null gives
  // a cloud without points, whatever the count says.
  if (records) primitive.cloud = {static_cast<const GRxPrimitive::CloudPoint*>(records), count};
  Draw(primitive);
}

void GRxStateTarget::DrawPointCloudZ7(GRxPointCloudDrawParameters& parameters) {
  Note("DrawPointCloudZ7");
  GRxPointCloud* cloud = parameters.GetPointCloud();
  // The drawing function is optional; without it the count is 0, and the cloud is told so. It
  // draws through this target, so its calls land in open lists like others.
  const std::uint32_t count = GRxPointCloud::s_draw ? GRxPointCloud::s_draw(*this, parameters) : 0;
  if (cloud) cloud->SetLastRenderedPointCount(count);
}

OlGePoint3d GRxStateTarget::WorldToDevice3d(const OlGePoint3d& world) {
  const OlGePoint3d point = m_view->ToDevice() * world;
  // Depth is turned round, 0.25 becoming 0.75. DeviceToWorld() turns it back before it inverts the
  // matrix, so change both together.
  return {point.x, point.y, 1 - point.z};
}

OlGePoint3d GRxStateTarget::DeviceToWorld(const OlGePoint2d& device, double depth) {
  return m_view->ToDevice().inverse() * OlGePoint3d(device.x, device.y, 1 - depth);
}

OlGePoint3d GRxStateTarget::DeviceToModel(const OlGePoint3d& device) {
  return m_state->modelingMatrix.inverse() * DeviceToWorld({device.x, device.y}, device.z);
}

double GRxStateTarget::WorldToDevice(double length, double distanceFromEye) {
  double left, right, bottom, top;
  m_view->camera.GetFieldOfView(left, right, bottom, top);
  if (right == left) return 0;
  // In a viewport 1000 wide that shows 20 units, a length of 2 takes 100 pixels. In perspective
  // this holds at the camera's distance: with 50 there, the same length 100 away takes 50 pixels.
  // At or behind the eye the answer is 0.
  const double pixels = length * m_view->viewport.Width() / (right - left);
  if (m_view->camera.GetProjectionType() == GRxCamera::Parallel) return pixels;
  return distanceFromEye > 0 ? pixels * m_view->camera.GetDistance() / distanceFromEye : 0;
}

double GRxStateTarget::DeviceToWorld(double pixels, double worldZ) {
  const OlGePoint3d eye = m_view->camera.GetPosition();
  const OlGePoint3d below(eye.x, eye.y, worldZ);
  // Despite its name this is the number of pixels that one unit takes at that height, measured
  // along the view: at 50 of them, 10 pixels are 0.2 units. A result of 0 must not be divided by.
  const double onePixel = WorldToDevice(1.0, std::abs((below - eye).dotProduct(m_view->camera.GetViewDirection())));
  return onePixel > 0 ? pixels / onePixel : 0;
}

void GRxStateTarget::Clear(std::uint32_t buffers) {
  Note("Clear", buffers);
  ChangeBuffers(GRxPrimitive::Clear, buffers);
}

// The handle is a number: a list that saves and restores does so each time it is drawn.
void* GRxStateTarget::Save(std::uint32_t buffers, const CRect& pixels) {
  Note("Save", buffers, pixels);
  ChangeBuffers(GRxPrimitive::Save, buffers, ++m_lastSaving, pixels);
  return reinterpret_cast<void*>(m_lastSaving);
}

void GRxStateTarget::Restore(void* saved, std::uint32_t buffers) {
  Note("Restore", buffers);
  // Turns the handle back into the number that Save() gave out; it is not an address and must not
  // be followed.
  ChangeBuffers(GRxPrimitive::Restore, buffers, reinterpret_cast<std::uintptr_t>(saved));
}

void GRxStateTarget::ChangeBuffers(GRxPrimitive::EKind how, std::uint32_t buffers, std::uintptr_t saving,
                                   const CRect& pixels) {
  GRxPrimitive primitive = Start(how, {});
  primitive.buffers = buffers;
  primitive.saving = saving;
  primitive.place = pixels;
  // Without an open list this goes past Draw(), so it does not count as drawn and overrides of
  // Draw() do not see it. In a list it has to keep its place among the primitives.
  if (m_open.empty()) Emit(primitive, primitive.view, nullptr);
  else Draw(primitive);
}

void GRxStateTarget::BeginTile(std::int32_t tile) { Note("BeginTile", tile); }
void GRxStateTarget::EndTile(std::int32_t tile) { Note("EndTile", tile); }

GRxOffScreen* GRxStateTarget::CurrentOffScreen() const {
  return m_offScreens.empty() ? nullptr : m_offScreens.back().picture;
}

GRxOffScreen* GRxStateTarget::BeginOffScreen(const BBox& box, const CRect& pixels, const GRxColor& background, float) {
  Note("BeginOffScreen", pixels, background);
  if (!PaintsOffScreen() || pixels.IsEmpty() || pixels.Width() > c_largestSide || pixels.Height() > c_largestSide) {
    // A refused picture still gets an entry, so that its EndOffScreen() does not end an outer one.
    // A side of 16384 is accepted, 16385 is not.
    m_offScreens.push_back({nullptr, nullptr, {}});
    return nullptr;
  }
  auto picture = std::make_unique<GRxOffScreen>(pixels, background);
  auto view = std::make_shared<GRxDrawView>(*m_view);
  // The picture has its own pixels from 0: a place from 300 to 500 becomes 0 to 200. Clipping is
  // switched off, as its region refers to the former viewport. An empty box keeps the present
  // camera.
  view->viewport = CRect(0, 0, pixels.Width(), pixels.Height());
  view->isClipping = false;
  if (!box.IsEmpty()) view->camera = Above(box);
  m_offScreens.push_back({picture.get(), m_view, {}});
  // Open lists are put aside, so drawing goes into the picture at once instead of being kept in
  // them. The picture is released last: if a step before throws, it is still deleted.
  m_offScreens.back().open.swap(m_open);
  m_view = std::move(view);
  return picture.release();
}

void GRxStateTarget::EndOffScreen(GRxOffScreen* picture) {
  Note("EndOffScreen", picture != nullptr);
  if (m_offScreens.empty()) return;
  OffScreen ended = std::move(m_offScreens.back());
  m_offScreens.pop_back();
  if (!ended.picture) return;
  // View and lists come back before Start(), so that the picture is pasted with the outer view and
  // into the outer list.
  m_view = std::move(ended.view);
  m_open = std::move(ended.open);
  // With null the view is restored but nothing is pasted, and the picture stays with the caller.
  // Otherwise its pixels are copied into the primitive, and it is deleted below: the caller must
  // not use it afterwards.
  if (!picture) return;
  GRxPrimitive copy = Start(GRxPrimitive::Picture, {});
  copy.picture = {std::make_shared<const std::vector<std::uint8_t>>(picture->frame.ToImage()), picture->frame.width,
                  picture->frame.height};
  copy.place = picture->GetRect();
  Draw(copy);
  delete picture;
}

void GRxStateTarget::PushbackRenderCameraState(const BBox&, double viewScale, const OlGePoint2d&, const GRxWorldCamera&,
                                               bool clip, const OlGeMatrix3d&, const OlGePoint3d&, const OlGePoint3d&,
                                               std::int32_t modelBodies, std::int32_t referenceBodies,
                                               std::int32_t zone) {
  // Counts and notes the call without touching the view, so the camera for drawing still comes
  // from SetCamera().
  ++m_activity.cameraStates;
  Note("PushbackRenderCameraState", viewScale, clip, modelBodies, referenceBodies, zone);
}

void GRxStateTarget::PopRenderCameraState() { Note("PopRenderCameraState"); }
