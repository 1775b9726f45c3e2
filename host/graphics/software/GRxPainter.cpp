/*
 * Paints primitives into a frame. Paint() calls Use(), which turns view, state and matrices into
 * m_paint and m_projection, then leaves out what IsHidden() finds covered and goes on to the
 * method for that kind. Use() must keep its order of view, state, model and at last faces or
 * marks, as the later steps read what the earlier ones set. See-through faces gather in m_glass
 * and such marks in m_waitingMarks; Finish() paints both, so it has to come after all that may
 * show behind them.
 */
#include "host/graphics/software/GRxPainter.h"

#include "host/graphics/images/GRxFont.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/software/GRxAside.h"
#include "host/graphics/software/GRxCoverage.h"
#include "host/graphics/software/GRxMesh.h"
#include "host/graphics/software/GRxPen.h"
#include "host/graphics/software/GRxSymbols.h"
#include "host/graphics/software/GRxThreads.h"
#include "host/utility/Held.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

namespace {

// One depth priority moves things by one step. That is a share of the depth, of which only so much counts as belongs to
// a picture of this width, however deep the scene is; but never less than the frame's depths tell apart, which is a
// share of themselves.
constexpr double c_step = 1.0 / 16384, c_leastStep = 2 * GRxRasterPaint::c_rounding;
constexpr double c_depthOfPicture = 4;  // widths of the window

// Marks come before the faces that they lie on by what depths are rounded, in such steps.
constexpr double c_marksBeforeFaces = 2;
// Used where a view has no lights. It is given in the space of the eye, so UseLights() does not
// turn it and it goes with the camera.
constexpr GRxLight c_headlight{.space = GRxLight::Eye,
                               .diffuse{0.7f, 0.7f, 0.7f, 1},
                               .specular{0.7f, 0.7f, 0.7f, 1},
                               .ambient{0.3f, 0.3f, 0.3f, 1},
                               .position{}};

GRxFloat4 Packed(const GRxColor& color) { return GRxFloat4{color.red, color.green, color.blue, color.alpha}; }

GRxFloat4 Packed(const OlGeVector3d& v) {
  return GRxFloat4{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z), 0};
}

GRxFloat4 Row(const OlGeMatrix3d& m, int row) {
  return GRxFloat4{static_cast<float>(m(row, 0)), static_cast<float>(m(row, 1)), static_cast<float>(m(row, 2)),
                   static_cast<float>(m(row, 3))};
}

// Where the matrix takes a unit step along that axis, without the shift of the matrix.
OlGeVector3d Column(const OlGeMatrix3d& m, int column) { return {m(0, column), m(1, column), m(2, column)}; }

// A plane in world space as a function of the point on the screen.
std::array<double, 4> OnScreen(const OlGePlane& plane, const OlGeMatrix3d& deviceToWorld) {
  const OlGeVector3d& n = plane.normal();
  // A point lies on the plane where these four, times x, y, z and 1, add up to 0. Multiplied by
  // the matrix from the left they take screen points instead: if that halves x, the plane x = 3
  // changes from (1, 0, 0, -3) to (0.5, 0, 0, -3), which is 0 at x = 6 on the screen.
  const double world[4] = {n.x, n.y, n.z, -n.dotProduct(plane.origin().asVector())};
  std::array<double, 4> screen{};
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) screen[column] += world[row] * deviceToWorld(row, column);
  }
  return screen;
}

// From here on several threads are worth their start.
constexpr std::size_t c_manyTriangles = 100'000;

// Whether a line that goes on so turns by more than that, as a vector. A corner is no turn.
bool TurnsBy(double least, const OlGePoint3d& from, const OlGePoint3d& middle, const OlGePoint3d& to) {
  // The second condition sorts out corners. Two pieces of equal length pass it up to an angle of
  // 60 degrees, and two in a straight line as long as neither is twice as long as the other. A
  // piece without length fails it.
  const OlGeVector3d in = middle - from, out = to - middle, turn = out - in;
  return turn.dotProduct(turn) > least * least &&
         2 * in.dotProduct(out) > std::max(in.dotProduct(in), out.dotProduct(out));
}

}  // namespace

GRxPainter::Later::Later(const GRxPrimitive& of, const std::shared_ptr<const GRxDrawView>& seenBy,
                         const OlGeMatrix3d* movedBy)
    : primitive(of), view(seenBy) {
  // A waiting mark is painted after the call that brought it has ended. So it has its own copy of
  // the primitive and of the movement, which came as a mere pointer.
  primitive.Keep();
  if (movedBy) movement = *movedBy;
}

// Makes the painter ready for a primitive; false means that there is nothing to paint. Views are
// compared by pointer, and the samples of the frame are read only when the view is a new one. A
// new view also renews the state, since the glow depends on the lights and the texture on the
// camera.
bool GRxPainter::Use(const GRxFrame& frame, const GRxPrimitive& primitive,
                     const std::shared_ptr<const GRxDrawView>& view, const OlGeMatrix3d* movement) {
  const bool isFace = primitive.kind == GRxPrimitive::Triangles;
  if (view->drawTo < 0 && !isFace) return false;
  const bool newView = view != m_view;
  if (newView) {
    m_view = view;
    UseView(frame);
  }
  const bool newState = newView || primitive.state != m_state;
  m_state = primitive.state;
  const OlGeMatrix3d& modelToWorld = m_state->modelingMatrix;
  // UseState() turns the texture's axes with m_modelToWorld, so a moved primitive with a texture
  // needs it again, and so does the one after it, to get rid of the movement.
  const bool isElsewhere = m_state->texture && movement;
  // The matrix of the state works first, then the movement. UseState() and UseModel() both read
  // the result.
  m_modelToWorld = movement ? *movement * modelToWorld : modelToWorld;
  if (newState || isElsewhere || m_wasElsewhere) UseState();
  m_wasElsewhere = isElsewhere;
  UseModel();

  if (m_view->drawTo <= 0 && !m_state->depthModify) return false;  // neither colour nor depth
  isFace ? PaintFaces(primitive) : PaintMarks(primitive);
  return true;
}

// Estimates what Paint() would cost and which pixels it may touch, without painting. It changes
// m_paint on the way. Nothing to paint gives an empty result.
GRxPainter::Work GRxPainter::WorkOf(const GRxFrame& frame, const GRxPrimitive& primitive,
                                    const std::shared_ptr<const GRxDrawView>& view, const OlGeMatrix3d* movement) {
  // Rows left from the last Paint() would cut the extent.
  m_paint.rows = {};
  if (!Use(frame, primitive, view, movement)) return {};
  const Extent extent = ExtentOf(primitive);
  const CRect& pixels = extent.pixels;
  if (pixels.IsEmpty()) return {};
  constexpr double c_ofPoint = 5, c_ofTexture = 16;
  const auto points = static_cast<double>(primitive.points.size());
  double filled = static_cast<double>(pixels.Width()) * pixels.Height();
  // Lines fill far less than their box: two points with an overhang of 3 in 1000 x 500 samples
  // count as 2 * 3 * 1500 = 9000 and not as 500,000.
  if (primitive.kind == GRxPrimitive::Lines || primitive.kind == GRxPrimitive::LineStrip)
    filled = std::min(filled, points * extent.overhang * (pixels.Width() + pixels.Height()));
  return {pixels, filled * (m_paint.texture ? c_ofTexture : 1) + points * c_ofPoint};
}

// Markers with pictures have soft rims.
bool GRxPainter::WaitsForOthers(const GRxPrimitive& primitive, const GRxDrawView& view) {
  // Here GetTransparency() counts as opacity: only below 1 does something shine through. Marks
  // wait only if they are tested against nearer things in the usual way, and faces only if they
  // write colour, as depth alone has nothing to blend. A texture makes a blending face wait even
  // with an opaque material, since its pixels are not looked at here.
  const GRxDrawState& state = *primitive.state;
  const bool blends = state.isTransparent && state.transparencyType == GRxTransparency::Blends;
  const bool isSeeThrough = blends && std::abs(state.material.GetTransparency()) < 1;
  if (primitive.kind != GRxPrimitive::Triangles) {
    const bool isPicture = primitive.kind == GRxPrimitive::Marker && state.markers;
    return (isPicture || isSeeThrough) && state.depthTest && state.depthFunction != GRxDepthFunction::Farther;
  }
  return blends && view.drawTo > 0 &&
         (isSeeThrough || IsTextured(primitive) ||
          std::ranges::any_of(primitive.colors, [](const GRxColor& c) { return std::abs(c.alpha) < 1; }));
}

bool GRxPainter::DividesItself(const GRxPrimitive& primitive) {
  constexpr std::size_t c_most = 100'000;  // points: each thread would bring all of them to the screen
  // Triangles count by themselves, as few points may serve many of them: 300,000 indices are
  // enough, however few the points.
  return primitive.kind == GRxPrimitive::Picture || primitive.kind == GRxPrimitive::Cloud ||
         primitive.points.size() >= c_most || primitive.indices.size() / 3 >= c_manyTriangles;
}

void GRxPainter::Paint(GRxFrame& frame, const GRxPrimitive& primitive, const std::shared_ptr<const GRxDrawView>& view,
                       const OlGeMatrix3d* movement, const GRxRows& rows) {
  // A picture needs neither camera nor state, so it goes past Use(). It is copied whole, whatever
  // the rows say.
  if (primitive.kind == GRxPrimitive::Picture) {
    if (view->drawTo >= 0) Picture(frame, primitive);
    return;
  }
  m_paint.rows = rows;
  // The rows must be set before ExtentOf(), which cuts the extent to them. An extent without
  // pixels counts as hidden.
  if (!Use(frame, primitive, view, movement) || IsHidden(frame, primitive, ExtentOf(primitive))) return;
  if (primitive.kind == GRxPrimitive::Triangles) return Triangles(frame, primitive);
  // Finish() comes through here again with the marks that waited. Without m_isFinishing they would
  // be put back into the list and not be painted.
  if (!m_isFinishing && WaitsForOthers(primitive, *view)) {
    m_waitingMarks.emplace_back(primitive, view, movement);
    return;
  }
  GRxRaster raster(frame, m_paint);
  switch (primitive.kind) {
    case GRxPrimitive::Lines:
    case GRxPrimitive::LineStrip:
      return Lines(raster, primitive);
    case GRxPrimitive::Dots:
      return Dots(raster, primitive);
    case GRxPrimitive::Cloud:
      return Cloud(raster, primitive);
    case GRxPrimitive::Marker:
      return Marker(raster, primitive);
    case GRxPrimitive::Text:
      return Text(raster, primitive);
    default:
      return;
  }
}

void GRxPainter::UseView(const GRxFrame& frame) {
  m_viewing = m_view->camera.GetViewingMatrix();
  m_samples = frame.samples;
  m_smoothing = frame.smoothing;
  // Half a pixel would take parts of its foot from what stands on a warped scan, 0.7 show what is in a vessel.
  constexpr float c_usualRoom = 0.6f;
  // Both are in samples. With 4 samples and a smoothing of 1 the usual room would be 2.4 and is
  // held to 1; with 1 and 1 it is 0.6.
  m_paint.room.ofCoarse = static_cast<float>(m_samples);
  m_paint.room.usual = std::min(c_usualRoom * m_paint.room.ofCoarse, static_cast<float>(m_smoothing));
  m_worldToDevice = m_view->ToDevice();
  for (int column = 0; column < 4; ++column) {
    // From here on x and y count samples and not pixels.
    for (const int row : {0, 1}) m_worldToDevice(row, column) *= m_samples;
    // Taking the last row from the third lowers the depth by 1 after the division by w. UseState()
    // shifts the depth range of the state likewise; the two must stay together.
    m_worldToDevice(2, column) -= m_worldToDevice(3, column);  // depths from -1 to 0
  }
  const OlGeMatrix3d projection = m_view->camera.GetProjectionMatrix();
  m_projection.isPerspective = m_view->camera.GetProjectionType() == GRxCamera::Perspective;
  // Distance of the near plane from the eye, read back from the matrix: entries of -3 at (2, 3)
  // and -2 at (2, 2) give -3 / -3 = 1. A parallel view gets 0.
  m_projection.nearest = m_projection.isPerspective ? projection(2, 3) / (projection(2, 2) - 1) : 0;
  // Samples that a unit of length measures, in a perspective view at distance 1. A matrix entry of
  // 2, a viewport 800 wide and 4 samples give 2 * 400 * 4 = 3200.
  m_samplesPerUnit = std::abs(projection(0, 0)) * m_view->viewport.Width() / 2 * m_samples;
  UseDepths(projection);

  const CRect pixels =
      frame.SamplesOf(m_view->isClipping ? m_view->viewport.Intersect(m_view->clipRegion) : m_view->viewport);
  m_paint.left = pixels.left, m_paint.top = pixels.top, m_paint.right = pixels.right, m_paint.bottom = pixels.bottom;

  // The inverse is taken after the changes above, so the planes of the slices are in samples and
  // in depths from -1 to 0 as well.
  const OlGeMatrix3d deviceToWorld = m_worldToDevice.inverse();
  m_paint.cuts.clear();
  for (const GRxDrawView::Slice& slice : m_view->slices) {
    GRxRasterPaint::Cut& cut = m_paint.cuts.emplace_back();
    cut.all = slice.all;
    for (const OlGePlane& plane : slice.planes) cut.planes.push_back(OnScreen(plane, deviceToWorld));
  }

  // In a parallel view all rays go straight ahead. In a perspective one each is scaled to go 1
  // deep, which makes it linear over the screen, so a start and two steps give it for every
  // sample.
  m_paint.ray = {GRxFloat4{0, 0, -1, 0}};
  if (m_projection.isPerspective) {
    const OlGeMatrix3d deviceToEye = m_viewing * deviceToWorld;
    const auto ray = [&](double x, double y) {
      // The division by -z makes it the same for any depth; -0.5 is the middle of the range.
      const OlGePoint3d seen = deviceToEye * OlGePoint3d(x, y, -0.5);
      return Packed(seen.asVector() / -seen.z);
    };
    const GRxFloat4 origin = ray(0, 0), across = ray(m_view->viewport.right, 0), down = ray(0, m_view->viewport.bottom);
    // Steps for one sample to the right and one down. The max keeps a viewport that ends at 0 from
    // dividing by zero; the step is 0 then.
    m_paint.ray = {origin, (across - origin) / static_cast<float>(std::max(m_view->viewport.right, 1)),
                   (down - origin) / static_cast<float>(std::max(m_view->viewport.bottom, 1))};
  }

  // Needs m_viewing from above, and must come before UseState(), which reads the ambient light.
  UseLights();
}

void GRxPainter::UseDepths(const OlGeMatrix3d& projection) {
  double nearZ, farZ;
  m_view->camera.GetDepthLimits(nearZ, farZ);
  // The window is 2 / |projection(0, 0)| wide, in a perspective view at distance 1. An entry of
  // 0.02 makes it 100 and the depth that counts 400.
  const double depth = std::abs(nearZ - farZ), ofPicture = c_depthOfPicture * 2 / std::abs(projection(0, 0));
  if (m_projection.isPerspective) {  // the same share of the distance from the eye everywhere
    const double share = std::min(ofPicture, depth / m_view->camera.GetDistance()) * c_step;
    // The depth of what is infinitely far, where the far plane has 1. An equal share of the
    // distance changes the depth in proportion to what is still missing from this value: infinity
    // at the near plane, infinity - 1 at the far one. With an entry of -2 it is 1.5, so the step
    // is three times as large at near as at far.
    const double infinity = (1 - projection(2, 2)) / 2;
    m_stepAtNear = share * infinity, m_stepAtFar = share * (infinity - 1);
    m_pixelAtNear = infinity / m_samplesPerUnit, m_pixelAtFar = (infinity - 1) / m_samplesPerUnit;
  } else {
    // Here depth grows evenly, so near and far have the same step. If 400 count of a depth of
    // 1000, it is 0.4 * c_step.
    m_stepAtNear = m_stepAtFar = std::min(ofPicture / depth, 1.0) * c_step;
    m_pixelAtNear = m_pixelAtFar = 1 / (m_samplesPerUnit * depth);
  }
}

void GRxPainter::UseLights() {
  m_paint.lights.clear();
  m_paint.ambientLight = GRxFloat4{};
  for (const GRxLight& light : m_view->lights.empty() ? std::span(&c_headlight, 1) : std::span(m_view->lights)) {
    // Other lights are taken to be in the space of the eye already.
    const bool inWorld = light.space == GRxLight::World || light.space == GRxLight::Ground;
    const OlGeVector3d towards = (-(inWorld ? m_viewing * light.direction : light.direction)).normalize();
    // Halfway between the light and the Z axis, which points to the viewer in eye space. One such
    // direction serves the whole picture, also in a perspective view.
    const OlGeVector3d halfway = (towards + OlGeVector3d::kZAxis).normalize();
    m_paint.lights.push_back({Packed(towards), Packed(halfway), Packed(light.diffuse), Packed(light.specular)});
    m_paint.ambientLight += Packed(light.ambient);
  }
}

void GRxPainter::UseState() {
  const GRxMaterial& material = m_state->material;
  m_paint.diffuse = GRxWithOpacity(Packed(material.GetColor()), material.GetTransparency());
  // Holds the ambient light of the view, which is why a new view calls for UseState() even with
  // the same state.
  m_paint.glow = Packed(material.GetColor(GRxMaterial::Emissive)) +
                 Packed(material.GetColor(GRxMaterial::Ambient)) * m_paint.ambientLight;
  m_paint.specular = GRxWithOpacity(Packed(material.GetColor(GRxMaterial::Specular)), 0);
  // Without a specular colour there is no highlight to work out, and the shininess is 0.
  m_paint.shininess = Dot(m_paint.specular, m_paint.specular) > 0 ? material.GetShininess() : 0;
  m_paint.depthTest = m_state->depthTest;
  m_paint.depthWrite = m_state->depthModify;
  m_paint.hidden = m_state->depthFunction == GRxDepthFunction::Farther;
  // Less 1, as UseView() has moved the depths to the range from -1 to 0.
  m_paint.nearest = static_cast<float>(m_state->nearest - 1);
  m_paint.farthest = static_cast<float>(m_state->farthest - 1);
  m_paint.blends = m_state->isTransparent && m_state->transparencyType == GRxTransparency::Blends;

  m_texture = nullptr;
  if (const GRxDrawTexture* used = m_state->texture.get()) {
    // A new one each time and no change to the old: paints that wait in m_glass still share that.
    auto texture = std::make_shared<GRxRasterTexture>();
    texture->picture = used->picture;
    texture->smaller = used->smaller;
    texture->addressU = used->addressU;
    texture->addressV = used->addressV;
    texture->replaces = used->replaces;
    texture->tolerance = used->tolerance;
    texture->matrix = {Row(m_state->textureMatrix, 0), Row(m_state->textureMatrix, 1)};
    const OlGeMatrix3d eyeToModel = (m_viewing * m_modelToWorld).inverse();
    for (int row = 0; row < 3; ++row) {
      // Made unit length so that the scale of the model drops out: a matrix that doubles all gives
      // rows of length 0.5 here.
      OlGeVector3d axis(eyeToModel(row, 0), eyeToModel(row, 1), eyeToModel(row, 2));
      texture->toModel[row] = Packed(axis.normalize());
    }
    m_texture = std::move(texture);
  }
}

void GRxPainter::UseModel() {
  m_projection.modelToDevice = m_worldToDevice * m_modelToWorld;
  // Cross products of the columns stay perpendicular to surfaces under any matrix, and a mirroring one turns them
  // round.
  const OlGeMatrix3d modelToEye = m_viewing * m_modelToWorld;
  const OlGeVector3d x = Column(modelToEye, 0), y = Column(modelToEye, 1), z = Column(modelToEye, 2);
  m_isMirrored = x.crossProduct(y).dotProduct(z) < 0;
  // Cross products grow with the square of the scale, so they are divided by the square of the
  // longest axis: doubling gives 4 / 4 = 1. The sign turns the normals of a mirrored model back,
  // and 1e-200 keeps a matrix that flattens all to a point from dividing by zero.
  const double size = (m_isMirrored ? -1 : 1) * std::max({x.dotProduct(x), y.dotProduct(y), z.dotProduct(z), 1e-200});
  m_projection.normalX = Packed(y.crossProduct(z) / size);
  m_projection.normalY = Packed(z.crossProduct(x) / size);
  m_projection.normalZ = Packed(x.crossProduct(y) / size);
}

void GRxPainter::PaintFaces(const GRxPrimitive& primitive) {
  const std::size_t points = primitive.points.size();
  const std::int32_t culling = primitive.isNeverCulled ? 0 : m_state->faceCulling;
  // Mirroring reverses the way round in which corners are seen, so 1 and 2 change places. 0 stays,
  // as it culls nothing.
  m_paint.culling = culling && m_isMirrored ? 3 - culling : culling;
  m_paint.colorWrite = m_view->drawTo > 0;
  ComeForward(0);
  m_paint.isMark = false;
  // Too few normals for the points mean no lighting, so that no normal is read beyond their end.
  // The test for points keeps an empty primitive from counting as lit.
  m_paint.lit = m_state->isLit && points && primitive.normals.size() >= points;
  m_paint.vertexColors = !primitive.colors.empty();
  m_paint.texture = IsTextured(primitive) ? m_texture : nullptr;
}

// Whether it has what addresses the texture.
bool GRxPainter::IsTextured(const GRxPrimitive& primitive) {
  // Goes by the state of the primitive and not by m_state, so the answer doesn't depend on an
  // earlier Use(). With too few coordinates for its points a primitive is painted without its
  // texture.
  const GRxDrawTexture* texture = primitive.state->texture.get();
  if (!texture) return false;
  const bool usesNormals = GRxRasterTexture::UsesNormals(texture->addressU);
  return (usesNormals ? primitive.normals.size() : primitive.texCoords.size()) >= primitive.points.size();
}

// Lines, dots, markers and text have no sides and no light: they show their colour as it is. Every
// setting that PaintFaces() makes is made here too, or a mark would inherit it from the face
// before.
void GRxPainter::PaintMarks(const GRxPrimitive& primitive) {
  m_paint.culling = 0;
  m_paint.colorWrite = true;
  ComeForward(c_marksBeforeFaces);
  m_paint.isMark = true;
  m_paint.lit = false;
  m_paint.vertexColors = !primitive.colors.empty();
  m_paint.texture = nullptr;
}

// By the priority, and by so many of the least steps.
void GRxPainter::ComeForward(double leastSteps) {
  const double band = m_state->farthest - m_state->nearest;
  const auto forward = [&](double stepOfAll, double depth, float& step) {
    // The step is a share of the whole range but not below what can be told apart at this depth. A
    // mark comes forward by leastSteps even with priority 0.
    const double least = c_leastStep * std::abs(depth);
    step = static_cast<float>(std::max(stepOfAll * std::abs(band), least));
    return m_state->depthPriority * step + leastSteps * least;
  };
  const double atNear = forward(m_stepAtNear, m_paint.nearest, m_paint.stepAtNear);
  const double atFar = forward(m_stepAtFar, m_paint.farthest, m_paint.stepAtFar);
  // A depth from -1 to 0, times scale and plus start, now runs from nearest - atNear to farthest -
  // atFar. With a range from -1 to 0, 0.002 at near and 0.001 at far, the scale is 1.001 and the
  // start -0.001, so -1 becomes -1.002.
  m_paint.scale = static_cast<float>(band + atNear - atFar);
  m_paint.start = static_cast<float>(m_paint.farthest - atFar);
  constexpr double c_thinnest = 1e-20;  // all is divided by what a pixel measures, also in a range without depth
  m_paint.pixelAtNear = static_cast<float>(m_pixelAtNear * std::max(std::abs(band), c_thinnest));
  m_paint.pixelAtFar = static_cast<float>(m_pixelAtFar * std::max(std::abs(band), c_thinnest));
  m_paint.priority = m_state->depthPriority;
}

// How many samples a primitive may reach beside a point of it, to the centre of one; infinite where that is not known.
double GRxPainter::Overhang(const GRxPrimitive& primitive, double distance) const {
  constexpr double c_ofCorners = 1.0 / 128;  // the rasteriser moves them a little
  if (primitive.kind == GRxPrimitive::Triangles) return c_ofCorners;
  if (primitive.kind == GRxPrimitive::Marker) return std::numeric_limits<double>::infinity();
  const GRxLineStyle& style = m_state->lineStyle;
  return std::abs(style.width) * (style.definition ? m_samplesPerUnit / distance : m_samples) + m_samples;
}

// Of its box counts what lies beyond the near plane.
GRxPainter::Extent GRxPainter::ExtentOf(const GRxPrimitive& primitive) const {
  const std::int32_t top = std::max(m_paint.top, m_paint.rows.first),
                     bottom = std::min(m_paint.bottom, m_paint.rows.end);
  // The answer where the box tells nothing: all pixels that may be painted and the nearest depth,
  // -1. Such a primitive may be painted in vain but is not left out by mistake.
  const Extent unknown{CRect(m_paint.left, top, m_paint.right, bottom), -1, Overhang(primitive, 1)};
  const BBox& bounds = primitive.bounds;
  if (bounds.IsEmpty() || !std::isfinite(unknown.overhang) || unknown.pixels.IsEmpty()) return unknown;
  const double nearest = m_projection.nearest * (1 - 1e-6);  // with some room for rounding
  std::array<OlGePoint3d, 8> corners;
  std::array<double, 8> beyond;
  for (int i = 0; i < 8; ++i) {
    // Bits 0, 1 and 2 of the number choose the larger x, y and z.
    corners[i] = {i & 1 ? bounds.max.x : bounds.min.x, i & 2 ? bounds.max.y : bounds.min.y,
                  i & 4 ? bounds.max.z : bounds.min.z};
    beyond[i] = m_projection.Distance(corners[i]) - nearest;
    if (!std::isfinite(beyond[i])) return unknown;
  }

  // The wrong way round at first. If the whole box lies before the near plane it stays so, and the
  // extent has no pixels.
  OlGePoint3d low(1e300, 1e300, 1e300), high(-1e300, -1e300, -1e300);
  double overhang = 0;
  const auto include = [&](const OlGePoint3d& point) {
    GRxProjection::Corner corner;
    corner.point = point;
    const GRxRasterVertex at = m_projection.Project(corner);
    const double margin = Overhang(primitive, m_projection.Distance(point));
    low = {std::min(low.x, at.x - margin), std::min(low.y, at.y - margin), std::min(low.z, at.z)};
    high = {std::max(high.x, at.x + margin), std::max(high.y, at.y + margin), std::max(high.z, at.z)};
    overhang = std::max(overhang, margin);
  };
  for (int i = 0; i < 8; ++i) {
    if (beyond[i] >= 0) include(corners[i]);
    // Where the bit is set already, next is i itself and nothing happens; so each of the 12 edges
    // is looked at once, from its lower corner.
    for (const int next : {i | 1, i | 2, i | 4}) {
      // Where the edge meets the near plane: with -1 at one end and 3 at the other it is a quarter
      // of the way. Corners before the plane can't be projected, but the part beyond it must
      // count.
      if ((beyond[i] < 0) != (beyond[next] < 0))
        include(corners[i] + (corners[next] - corners[i]) * (beyond[i] / (beyond[i] - beyond[next])));
    }
  }
  return {CRect(FirstPixel(low.x, m_paint.left, m_paint.right), FirstPixel(low.y, top, bottom),
                FirstPixel(high.x, m_paint.left, m_paint.right), FirstPixel(high.y, top, bottom)),
          low.z, overhang};
}

// About how many pixels painting looks at, as a few of its pieces tell.
double GRxPainter::FilledBy(const GRxPrimitive& primitive, const Extent& extent) const {
  const double width = extent.pixels.Width(), height = extent.pixels.Height();
  const std::size_t points = primitive.points.size(),
                    corners = primitive.indices.empty() ? points : primitive.indices.size();
  // Each dot is a square of one pixel.
  if (primitive.kind == GRxPrimitive::Dots) return static_cast<double>(points) * m_samples * m_samples;
  const bool isMesh = primitive.kind == GRxPrimitive::Triangles, isStrip = primitive.kind == GRxPrimitive::LineStrip;
  if (points == 0 || (!isMesh && !isStrip && primitive.kind != GRxPrimitive::Lines)) return width * height;

  constexpr std::size_t c_few = 16;
  constexpr double c_ofTriangle = 50;
  // Looks at 16 pieces at most: of 1000 triangles it takes every 63rd and multiplies their sum by
  // 63.
  const std::size_t step = isMesh ? 3 : isStrip ? 1 : 2, pieces = corners / step, each = pieces / c_few + 1;
  double sum = 0;
  for (std::size_t i = 0; i < pieces; i += each) {
    const auto at = [&](std::size_t k) {
      const std::size_t corner = std::min(step * i + k, corners - 1);
      const std::size_t point = primitive.indices.empty() ? corner : primitive.indices[corner];
      return m_projection.Project(GRxProjection::CornerOf(primitive, std::min(point, points - 1), GRxFloat4{}));
    };
    const GRxRasterVertex a = at(0), b = at(1), c = at(2);
    const double right = b.x - a.x, down = b.y - a.y;
    // A triangle counts its area and 50 for itself, a line its way across and down times its
    // overhang.
    const double filled = isMesh ? std::abs(right * (c.y - a.y) - (c.x - a.x) * down) / 2 + c_ofTriangle
                                 : (std::abs(right) + std::abs(down)) * extent.overhang;
    const double most = isMesh ? width * height : (width + height) * extent.overhang;
    sum += filled < most ? filled : most;  // also where it is no number
  }
  return sum * static_cast<double>(each);
}

// Behind what is there already. It looks at no more pixels than painting does.
bool GRxPainter::IsHidden(const GRxFrame& frame, const GRxPrimitive& primitive, const Extent& extent) const {
  const CRect& pixels = extent.pixels;
  // Paint() drops what is hidden, so nothing to paint counts as such.
  if (pixels.IsEmpty()) return true;
  // Without a depth test, or where it is what lies behind that shows, nothing there can hide it.
  if (!m_paint.depthTest || m_paint.hidden) return false;

  constexpr float c_rounding = 4 * GRxRasterPaint::c_rounding;
  const float nearest = m_paint.DepthAt(Splat(static_cast<float>(extent.nearest)))[0];
  // Depths are negative, so a factor above 1 moves them nearer. With the tolerance this errs
  // towards painting.
  const float depth = nearest * (1 + c_rounding) - m_paint.ToleranceAt(extent.nearest);
  const GRxAside::Depths depths = m_paint.DepthsAt(extent.nearest);
  // Half the width of the line and half a sample: an overhang of 16 with 4 samples gives 6.5.
  const double reach = std::max((extent.overhang - m_samples + 1) / 2, 1.0);
  double most = 4096;  // which takes no time
  for (std::int32_t y = pixels.top; y < pixels.bottom; ++y) {
    if (static_cast<double>(y - pixels.top) * pixels.Width() > most) {
      // The first 4096 pixels or so are looked at in any case. After them it pays only if painting
      // would look at as many, so a long thin line across the screen is simply painted. This is
      // asked once, as most is infinite afterwards.
      if (FilledBy(primitive, extent) < static_cast<double>(pixels.Width()) * pixels.Height()) return false;
      most = std::numeric_limits<double>::infinity();
    }
    for (std::size_t pixel = frame.At(pixels.left, y); pixel < frame.At(pixels.right, y); ++pixel) {
      // A single pixel in which it might show ends the search. For a face, a pixel that holds a
      // mark does not count as hiding it.
      const bool isBehind = m_paint.isMark ? GRxHidesMarks(frame, pixel, depth, reach, depths)
                                           : depth > frame.depths[pixel] && !GRxAside::IsMark(frame.asides[pixel]);
      if (!isBehind) return false;
    }
  }
  return true;
}

void GRxPainter::Triangles(GRxFrame& frame, const GRxPrimitive& primitive) {
  // Glass takes a copy of m_paint, since the next primitive changes it.
  if (WaitsForOthers(primitive, *m_view)) return m_glass.Add(m_paint, m_projection, primitive);
  m_projection.ProjectPoints(primitive, m_paint, m_vertices);
  // The mesh refers to m_projection, m_paint and m_vertices, so none of them may change while it
  // is in use.
  const GRxMesh mesh(primitive, m_projection, m_paint, m_vertices);
  if (DividesItself(primitive)) return LargeMesh(frame, mesh);
  GRxRaster raster(frame, m_paint);
  for (std::size_t i = 0; i < mesh.Count(); ++i) mesh.Paint(raster, i);
}

// Each thread first finds for a share of the triangles which bands of rows they touch, and then paints some bands: each
// pixel sees the triangles in their order.
void GRxPainter::LargeMesh(GRxFrame& frame, const GRxMesh& mesh) const {
  const CRect pixels = GRxRaster(frame, m_paint).Pixels();
  if (pixels.IsEmpty()) return;
  constexpr std::int32_t c_bandsEach = 4;  // some have less to do than others
  const std::size_t count = mesh.Count(), parts = GRxThreadCount();
  const std::int32_t most = static_cast<std::int32_t>(parts) * c_bandsEach;
  // Both rounded up. With 8 threads 1080 rows make bands of 34 rows, of which there are 32, and
  // the last has 26.
  const std::int32_t rows = (pixels.Height() + most - 1) / most, bands = (pixels.Height() + rows - 1) / rows;

  // One list for each part and band. A part writes only its own, so the threads need no lock.
  std::vector<std::vector<std::uint32_t>> touching(parts * bands);
  GRxInParallel(parts, [&](std::size_t part) {
    for (std::size_t i = count * part / parts; i < count * (part + 1) / parts; ++i) {
      mesh.ForEachPiece(i, [&](const GRxRasterVertex& a, const GRxRasterVertex& b, const GRxRasterVertex& c) {
        const CRect touched = GRxMesh::PixelsOf(pixels, a, b, c);
        if (touched.IsEmpty()) return;
        const std::int32_t last = (touched.bottom - 1 - pixels.top) / rows;
        for (std::int32_t band = (touched.top - pixels.top) / rows; band <= last; ++band) {
          std::vector<std::uint32_t>& triangles = touching[part * bands + band];
          // A triangle cut in two comes twice in a row but may be noted only once, since Paint()
          // draws all its pieces.
          if (triangles.empty() || triangles.back() != i) triangles.push_back(static_cast<std::uint32_t>(i));
        }
      });
    }
  });
  std::atomic<std::int32_t> next = 0;
  GRxInParallel(parts, [&](std::size_t) {
    // Each thread sets the rows in a copy of its own.
    GRxRasterPaint paint = m_paint;
    for (std::int32_t band = next++; band < bands; band = next++) {
      paint.rows = {pixels.top + band * rows, pixels.top + (band + 1) * rows};
      GRxRaster raster(frame, paint);
      // Parts hold rising ranges of triangles, so going through them in turn keeps the order of
      // drawing.
      for (std::size_t part = 0; part < parts; ++part)
        for (const std::uint32_t i : touching[part * bands + band]) mesh.Paint(raster, i);
    }
  });
}

void GRxPainter::Finish(GRxFrame& frame) {
  // Glass writes no depth, so it does not hide the marks that follow from the depth test.
  m_glass.Paint(frame);
  const Held finishing(m_isFinishing, true);
  // The list is emptied before the first mark is painted, and marks keep the order in which they
  // came.
  for (const Later& mark : std::exchange(m_waitingMarks, {})) Paint(frame, mark.primitive, mark.view, mark.Movement());
}

void GRxPainter::Lines(GRxRaster& raster, const GRxPrimitive& primitive) {
  m_projection.ProjectPoints(primitive, m_paint, m_vertices);
  const bool isStrip = primitive.kind == GRxPrimitive::LineStrip;
  const bool segmentColors = !primitive.colors.empty() && !GRxHasPointColors(primitive);
  const std::size_t count = primitive.indices.empty() ? primitive.points.size() : primitive.indices.size();
  const auto corner = [&](std::size_t i) {
    return primitive.indices.empty() ? static_cast<std::uint32_t>(i) : primitive.indices[i];
  };
  GRxPen pen(raster, m_state->lineStyle, m_samples, m_samplesPerUnit);
  // Edges in the passes of a drawing view: only these are measured as the eye has them and write no depth.
  if (m_state->lineStyle.definition && m_state->depthTest && !m_state->depthModify && !m_projection.isPerspective) {
    // Where the origin of the world is seen. Counted from there, the pattern goes along when the
    // view is moved.
    const OlGePoint3d eye = m_worldToDevice * OlGePoint3d();
    pen.CountFrom(eye.x, eye.y);
  }

  struct Piece {
    std::uint32_t from, to;
  };
  const std::size_t step = isStrip ? 1 : 2;
  // Past the end it gives a number that no vertex has, so isThere() refuses it and the last piece
  // needs no test of its own.
  const auto pieceAt = [&](std::size_t i) { return i + 1 < count ? Piece{corner(i), corner(i + 1)} : Piece{~0u, ~0u}; };
  const auto isThere = [&](const Piece& piece) { return std::max(piece.from, piece.to) < m_vertices.size(); };

  // A piece lies beside its curve by an eighth of its turn to the next one.
  const double coarseTurn = 8 * m_paint.room.usual / (m_samplesPerUnit * Column(m_modelToWorld, 0).length());
  const auto& points = primitive.points;
  bool goesOn = false, turns = false;
  Piece next = pieceAt(0);
  for (std::size_t i = 0, segment = 0; i + 1 < count; i += step, ++segment) {
    const auto [from, to] = std::exchange(next, pieceAt(i + step));
    // A piece with a missing point is left out. The piece before it has already set goesOn to
    // false, so the next one begins a new line.
    if (!isThere({from, to})) continue;
    if (!goesOn) pen.Lift();
    goesOn = isThere(next) && points[to] == points[next.from];  // loose segments that meet are one line
    const bool hasTurned = turns;
    turns = goesOn && TurnsBy(coarseTurn / m_vertices[to].normal[3], points[from], points[to], points[next.to]);
    // Tells the pen whether the line turns at either end. Neighbours share a vertex and may set
    // another value, so this has to be right before Segment(), which takes copies.
    m_vertices[from].u = m_vertices[to].u = hasTurned || turns;
    const GRxFloat4 color = segmentColors ? GRxColorAt(primitive, segment, m_paint.diffuse[3]) : GRxFloat4{};
    Segment(pen, primitive, from, to, segmentColors ? &color : nullptr);
  }
  pen.Lift();
}

// Draws what lies beyond the near plane. Without a colour it has those of its points.
void GRxPainter::Segment(GRxPen& pen, const GRxPrimitive& primitive, std::uint32_t from, std::uint32_t to,
                         const GRxFloat4* color) const {
  GRxRasterVertex a = m_vertices[from], b = m_vertices[to];
  if (color) a.color = b.color = *color;
  const OlGePoint3d atA = primitive.points[from], atB = primitive.points[to];
  // Measured only for a pen whose pattern follows the model; others get 0.
  const double length = pen.MeasuresTheModel() ? DashedLength(atA, atB) : 0;
  const bool hidesA = a.normal[3] <= 0, hidesB = b.normal[3] <= 0;
  if (!hidesA && !hidesB) return pen.Draw(a, b, length, atB - atA);
  // What can't be seen still uses up its length of the pattern, or the dashes would move as the
  // near plane passes along the line.
  if (hidesA && hidesB) return pen.Skip(length);

  const double distanceA = m_projection.Distance(atA), distanceB = m_projection.Distance(atB);
  // A trifle beyond the plane, so that rounding doesn't put the crossing before it. With the plane
  // at 1 and ends at 0.5 and 2.5 the share is 0.25: of a length of 8 the pen skips 2 and draws 6.
  const double share = (m_projection.nearest * (1 + 1e-9) - distanceA) / (distanceB - distanceA);
  GRxProjection::Corner crossing;
  crossing.point = atA + (atB - atA) * share;
  crossing.color = (hidesA ? a : b).color;
  if (hidesA) {
    pen.Skip(length * share);
    pen.Draw(m_projection.Project(crossing), b, length * (1 - share));
  } else {
    pen.Draw(a, m_projection.Project(crossing), length * share);
    pen.Skip(length * (1 - share));
  }
}

double GRxPainter::DashedLength(const OlGePoint3d& from, const OlGePoint3d& to) const {
  OlGeVector3d seen = m_viewing * (m_modelToWorld * (to - from));
  // With a definition the length counts as it is seen, without depth: (3, 4, 12) gives 5 and not
  // 13.
  if (m_state->lineStyle.definition) seen.z = 0;
  return seen.length();
}

void GRxPainter::Dots(GRxRaster& raster, const GRxPrimitive& primitive) {
  m_projection.ProjectPoints(primitive, m_paint, m_vertices);
  for (const GRxRasterVertex& vertex : m_vertices) {
    // A square of one pixel. A point at or before the near plane has no place on the screen and is
    // left out.
    if (vertex.normal[3] > 0) raster.Square(vertex, m_samples);
  }
}

void GRxPainter::Cloud(GRxRaster& raster, const GRxPrimitive& primitive) const {
  constexpr float c_largest = 64;  // pixels
  const float width = m_state->lineStyle.definition ? 1 : m_state->lineStyle.width;
  // From 1 to 64 pixels wide, in samples. With a definition the width would be a length in the
  // model, so it counts as 1 here.
  const auto size = static_cast<std::int32_t>(std::lround((width > 1 ? std::min(width, c_largest) : 1) * m_samples));

  // A few at a time: they stay in the cache, and waiting for their pixels overlaps.
  std::array<GRxRasterSpeck, 256> specks;
  std::size_t count = 0;
  const OlGeMatrix3d matrix = m_projection.modelToDevice;
  for (const GRxPrimitive::CloudPoint& record : primitive.cloud) {
    const auto along = [&](int row) {
      const auto& m = matrix.entry[row];
      return m[0] * record.point.x + m[1] * record.point.y + m[2] * record.point.z + m[3];
    };
    const double distance = m_projection.isPerspective ? along(3) : 1.0, weight = 1 / distance;
    // Put this way round, the test also leaves out a distance that is not a number.
    if (!(distance >= m_projection.nearest)) continue;
    // Swaps the first and third colour bytes and makes the point opaque: 0x112233 becomes
    // 0xff332211.
    const std::uint32_t color = (record.color >> 16 & 0xff) | (record.color & 0xff00) | (record.color & 0xff) << 16;
    specks[count++] = {along(0) * weight, along(1) * weight, static_cast<float>(along(2) * weight), color | 0xff000000};
    // A full array is painted and filled from the start again; what is left over follows after the
    // loop.
    if (count == specks.size()) raster.Specks(std::span(specks).first(std::exchange(count, 0)), size);
  }
  raster.Specks(std::span(specks).first(count), size);
}

// How much depth a point loses when it comes nearer by what so many samples measure there.
double GRxPainter::DepthOfSamples(const OlGePoint3d& point, double samples) const {
  double length = samples / m_samplesPerUnit;
  // In a perspective view a sample measures more the farther away it is: 32 samples at 3200 a unit
  // are 0.01, and at distance 5 they are 0.05. Held to half the distance, the point can't come to
  // the eye or behind it.
  if (m_projection.isPerspective) length = std::min(length, 0.5) * m_projection.Distance(point);
  // The third row of the viewing matrix is the axis of the eye, which points towards the viewer,
  // in world space.
  const OlGeVector3d towardsEye(m_viewing(2, 0), m_viewing(2, 1), m_viewing(2, 2));
  const OlGePoint3d world = m_modelToWorld * point;
  const double lost = (m_worldToDevice * world).z - (m_worldToDevice * (world + towardsEye * length)).z;
  // What is not a number fails the comparison and gives 0 as well.
  return lost > 0 ? std::min(lost, 1.0) : 0;
}

void GRxPainter::Marker(GRxRaster& raster, const GRxPrimitive& primitive) {
  m_projection.ProjectPoints(primitive, m_paint, m_vertices);
  GRxRasterVertex at = m_vertices.front();
  constexpr float c_largestScale = 100;
  // A marker before the near plane, or with a scale that is zero, negative or not a number, is not
  // painted.
  if (at.normal[3] <= 0 || !(primitive.scale > 0)) return;
  const double scale = std::min(primitive.scale, c_largestScale) * m_samples;

  // It faces the eye, so half of it would sink into a slanted face that it lies on.
  constexpr double c_steepestSlope = 3;
  const double reach = m_state->markers ? GRxMarkerStyle::c_size : GRxSymbolReach(primitive.marker);
  // Enough for a face that falls back by three for each one across. It holds for this marker only,
  // as ComeForward() sets the start anew with each primitive.
  m_paint.start -=
      m_paint.scale * static_cast<float>(DepthOfSamples(primitive.points.front(), reach * scale * c_steepestSlope));

  // Its middle pixel begins with a whole dot, so that it is sharp and looks the same everywhere.
  const double half = m_samples / 2.0;
  // To the nearest multiple of the smoothing: 7.3 becomes 8 with a smoothing of 2. Rounding by
  // floor goes the same way left of 0 as right of it.
  const auto onDots = [&](double position) { return std::floor(position / m_smoothing + 0.5) * m_smoothing; };
  const double left = onDots(at.x - half), top = onDots(at.y - half);
  if (!m_state->markers) {
    // Half a pixel back to the middle, now of a pixel that begins on a dot.
    at.x = left + half, at.y = top + half;
    return GRxDrawSymbol(raster, primitive.marker, at, scale);
  }
  const GRxPicture picture = m_state->markers->GetPicture(primitive.marker);
  const auto size = static_cast<std::int32_t>(std::lround(GRxMarkerStyle::c_size * scale));
  // Rows count downwards: with 4 samples, a top of 100 and a size of 64 the picture goes from 40
  // to 104, and its last pixel begins at 100.
  at.x = left, at.y = top + m_samples - size;  // its lower-left pixel covers the point
  if (picture.pixels) raster.Stamp(picture, at, size);
}

void GRxPainter::Text(GRxRaster& raster, const GRxPrimitive& primitive) {
  const GRxPrimitive::Writing& writing = *primitive.writing;
  const OlGePoint3d origin = primitive.points.front();
  const auto project = [&](const OlGePoint2d& p) {
    GRxProjection::Corner at;
    at.point = origin + writing.direction * p.x + writing.up * p.y;
    at.color = m_paint.diffuse;
    return m_projection.Project(at);
  };

  // The strokes of small letters would get one sample or two by chance, and those of thin ones none.
  constexpr double c_small = 64, c_thin = 1.05;  // samples
  const double size = writing.style.height;
  // A corner of the text and the points one letter height along it and up from it. They show how
  // the plane of the text lies on the screen.
  const std::array plane{project({0, 0}), project({size, 0}), project({0, size})};
  const double right = plane[1].x - plane[0].x, down = plane[1].y - plane[0].y;
  const double upRight = plane[2].x - plane[0].x, upDown = plane[2].y - plane[0].y;
  const double width = std::hypot(right, down), height = std::hypot(upRight, upDown), aspect = writing.style.aspect;
  // At a slant a letter is narrower one way than the other, and so are the strokes that it has across.
  const double narrowest = std::abs(right * upDown - down * upRight) * aspect / std::max(width * aspect, height);
  const double thinnestStroke = GRxFont::StrokeOf(writing.style.weight) * narrowest;
  // A smooth raster goes by the height of the letters, any other by their thinnest stroke.
  const bool hasFineStrokes = raster.IsSmooth() ? height < c_small : thinnestStroke < c_thin;

  for (const GRxTextStyle::Letter& letter : GRxTextStyle(writing.style).Set(writing.text)) {
    const OlGeRegion& ink = letter.glyph->ink;
    m_vertices.clear();
    for (const OlGePoint2d& point : ink.points) m_vertices.push_back(project(letter.At(point)));
    // Letters are not cut. If one point lies before the near plane, the whole letter is left out.
    if (std::ranges::any_of(m_vertices, [](const GRxRasterVertex& v) { return v.normal[3] <= 0; })) continue;
    if (hasFineStrokes) {
      raster.Area(m_vertices, ink.loopEnds, plane);
      continue;
    }
    for (std::size_t i = 0; i < ink.triangles.size(); i += 3) {
      raster.Triangle(m_vertices[ink.triangles[i]], m_vertices[ink.triangles[i + 1]], m_vertices[ink.triangles[i + 2]]);
    }
  }
}

// A finished picture goes to its place as it is.
void GRxPainter::Picture(GRxFrame& frame, const GRxPrimitive& primitive) {
  const GRxPicture& picture = primitive.picture;
  const CRect& place = primitive.place;
  const CRect visible = frame.SamplesOf(place);
  for (std::int32_t y = visible.top; y < visible.bottom; ++y) {
    // Row 0 of the picture is at the bottom of its place. For a place 100 high that ends at 100
    // and a picture of 50 rows, the lowest pixel row takes row 0 and the topmost 99 * 50 / 100 =
    // 49. With 64 bits the product doesn't overflow.
    const std::int64_t row = std::int64_t{place.bottom - 1 - y / frame.samples} * picture.height / place.Height();
    for (std::int32_t x = visible.left; x < visible.right; ++x) {
      const std::int64_t column = std::int64_t{x / frame.samples - place.left} * picture.width / place.Width();
      // Replaces the colour only; depths stay as they are, and nothing is blended.
      std::memcpy(&frame.colors[frame.At(x, y)], picture.At(column, row), 4);
    }
  }
}
