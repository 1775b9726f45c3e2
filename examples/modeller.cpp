// A modeller of the application's own. It knows twisted columns, which the library then draws like any body: models
// one, draws it, saves it, loads it again, and looks closer.
//
//   modeller column.png closer.png

#define RSE_LIBRARY UTxGUID::FromName(u"Modeller")  // by which documents know its own classes

#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/PartObjects.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>
#include <numbers>
#include <stdexcept>
#include <string>
#include <utility>

// --- The modeller ----------------------------------------------------------------------------------------------------

struct Column {
  // Twist is the angle in radians by which the top is turned against the bottom.
  double height = 0, twist = 0;

  // u goes once around, v from the bottom to the top.
  OlGePoint3d At(double u, double v) const {
    // Three lobes: the radius goes from 12 at u = 0 down to 8 at u = 1/6, where 3 * angle is pi,
    // and back up.
    const double angle = 2 * std::numbers::pi * u, radius = 10 + 2 * std::cos(3 * angle);
    return {radius * std::cos(angle + twist * v), radius * std::sin(angle + twist * v), height * v};
  }
  OlGeVector3d NormalAt(double u, double v) const {
    // Central differences give the tangents around and up, whose cross product points out of the
    // column. At u = 0 of an untwisted column they are +y and +z, which gives +x. At also works a
    // step below 0 or above 1, so the borders need no case of their own.
    constexpr double c_step = 1e-4;
    const OlGeVector3d around = At(u + c_step, v) - At(u - c_step, v), up = At(u, v + c_step) - At(u, v - c_step);
    const OlGeVector3d out = around.crossProduct(up);
    return out / out.length();
  }
};

// A partition holds one column, so its number tells which. The numbers of the entities stay the same in each.
enum Number : std::uint32_t { Body = 1, Bottom, Side, Top, BottomEdge, TopEdge };
// Filled by ColumnBody::Model, under the upper 32 bits of the body's value.
std::map<std::uint64_t, Column> s_columns;

const Column* ColumnOf(const MIxENTITY& entity) {
  // The pointer handed out stays good while other columns are added, as a map does not move its
  // entries.
  const auto found = s_columns.find(entity.Value() >> 32);
  return found == s_columns.end() ? nullptr : &found->second;
}
// 0 when it is of no column.
std::uint32_t NumberOf(const MIxENTITY& entity) {
  return ColumnOf(entity) ? static_cast<std::uint32_t>(entity.Value()) : 0;
}
template <class Handle>
Handle Beside(const MIxENTITY& entity, Number number) {
  // Clears the lower half and puts the number there: 0x500000003, a side, becomes 0x500000006 for
  // TopEdge.
  return Handle(entity.Value() >> 32 << 32 | number);
}

// --- What the library asks it ----------------------------------------------------------------------------------------

double s_tolerance = 0.1;  // the same for all faces of a run, so that neighbours meet
// Counted by compute; Draw prints it and sets it back to 0.
int s_facesMade = 0;

// A fan of triangles around a centre point, which comes last, at index steps. With 31 steps that
// makes 32 points and 93 indices. isTop doubles as v, 0 or 1, and so picks the end of the column.
void MakeCap(const MIxFACE& face, const Column& column, int steps, mix::MixTriMesh& output) {
  const bool isTop = NumberOf(face) == Top;
  const OlGeVector3d normal = isTop ? OlGeVector3d::kZAxis : -OlGeVector3d::kZAxis;
  output.OnCounts(0, steps + 1, 3 * steps);
  for (int i = 0; i < steps; ++i) output.OnPoint(i, column.At(double(i) / steps, isTop), normal, {});
  output.OnPoint(steps, {0, 0, isTop * column.height}, normal, {});
  for (int i = 0; i < steps; ++i) {
    const int next = (i + 1) % steps;
    output.OnIndex(0, 0, steps);
    // The two corners on the rim swap places at the bottom, so that both caps turn
    // counterclockwise when seen from outside, in accord with their normals.
    output.OnIndex(0, 1, isTop ? i : next);
    output.OnIndex(0, 2, isTop ? next : i);
  }
  // The rim closes on point 0 itself, unlike a ring of MakeSide, which has a second point there.
  output.OnEdge(Beside<MIxEDGE>(face, isTop ? TopEdge : BottomEdge), 0, 1, steps - 1, 0);
}

// A grid of rows + 1 rings. With 31 steps there are 10 rows, so 11 rings of 32 points, 352 in all,
// and 1860 indices.
void MakeSide(const MIxFACE& face, const Column& column, int steps, mix::MixTriMesh& output) {
  const int rows = steps / 3, width = steps + 1;  // each row ends where it begins
  output.OnCounts(0, width * (rows + 1), 6 * steps * rows);
  for (int i = 0; i < width * (rows + 1); ++i) {
    // The last point of a ring, where i % width is steps, wraps to u = 0 and so equals the first
    // one to the last bit: the seam has no gap. The caps take the same steps through the same At,
    // so their rims match too.
    const double u = double(i % width % steps) / steps, v = double(i / width) / rows;
    output.OnPoint(i, column.At(u, v), column.NormalAt(u, v), {u, v});
  }
  for (int row = 0; row < rows; ++row)
    for (int i = row * width; i < row * width + steps; ++i) {
      // Two triangles for a cell. They go around first and then up, which turns them outwards like
      // NormalAt.
      const int corners[] = {i, i + 1, i + 1 + width, i, i + 1 + width, i + width};
      for (int k = 0; k < 6; ++k) output.OnIndex(0, k % 3, corners[k]);
    }
  for (const auto& [edge, a] : {std::pair(BottomEdge, 0), std::pair(TopEdge, rows * width)})
    output.OnEdge(Beside<MIxEDGE>(face, edge), a, a + 1, a + steps - 1, a + steps);
}

namespace mix {

// Relies on the order of Number; 0, for an entity of no column, lies below Bottom.
bool is_FACE(const MIxENTITY& entity) { return NumberOf(entity) >= Bottom && NumberOf(entity) <= Top; }
bool is_EDGE(const MIxENTITY& entity) { return NumberOf(entity) >= BottomEdge && NumberOf(entity) <= TopEdge; }
bool is_CurveEdge(const MIxEDGE& edge) { return is_EDGE(edge); }
bool is_PlanarFace(const MIxFACE& face) { return is_FACE(face) && NumberOf(face) != Side; }
bool is_SplineFace(const MIxFACE& face) { return NumberOf(face) == Side; }

std::vector<MIxFACE> get_all_faces(const MIxENTITY& entity) {
  if (is_FACE(entity)) return {MIxFACE(entity.Value())};
  if (NumberOf(entity) != Body) return {};
  return {Beside<MIxFACE>(entity, Bottom), Beside<MIxFACE>(entity, Side), Beside<MIxFACE>(entity, Top)};
}

std::vector<MIxEDGE> get_all_edges(const MIxENTITY& entity) {
  std::vector<MIxEDGE> edges;
  const std::uint32_t number = NumberOf(entity);
  // The side has both edges, a cap the one it borders on. An edge gives an empty list.
  if (number == Body || number == Bottom || number == Side) edges.push_back(Beside<MIxEDGE>(entity, BottomEdge));
  if (number == Body || number == Side || number == Top) edges.push_back(Beside<MIxEDGE>(entity, TopEdge));
  return edges;
}

MIxENTITY find_owning_entity(const MIxENTITY& entity) {
  return NumberOf(entity) ? Beside<MIxENTITY>(entity, Body) : MIxENTITY();
}

BBox get_entity_box(const MIxENTITY& entity) {
  const std::uint32_t number = NumberOf(entity);
  if (!number) return {};
  const double height = ColumnOf(entity)->height;
  // 12 is the largest radius that At gives, whatever the twist. Caps and edges are flat: for the
  // top both z are the height.
  return {{-12, -12, number == Top || number == TopEdge ? height : 0},
          {12, 12, number == Bottom || number == BottomEdge ? 0 : height}};
}

void MIxFACET::set_refinement(const MIxENTITY&, double tolerance, double, std::int32_t, double, bool) {
  // The tolerance alone is kept, not the entity it came with, and holds for whatever compute makes
  // next.
  s_tolerance = tolerance;
}

UTxResult MIxFACET::compute(std::span<const MIxFACE> faces) {
  // The gap between a chord and its arc shrinks with the square of the steps, hence the root. A
  // tolerance of 0.1 gives 31 steps; 1 gives 10, raised to 12; 0.001 gives 316, cut to 300.
  const int steps = static_cast<int>(std::clamp(10 / std::sqrt(s_tolerance), 12.0, 300.0));
  for (const MIxFACE& face : faces) {
    m_output->OnBeginFace(face);
    // A face of no column still gets its begin and end, with nothing between them.
    if (const Column* column = ColumnOf(face))
      (NumberOf(face) == Side ? MakeSide : MakeCap)(face, *column, steps, *m_output);
    m_output->OnEndFace();
    ++s_facesMade;
  }
  return {};
}

}  // namespace mix

// --- The application -------------------------------------------------------------------------------------------------

// What the document keeps of a column.
class ColumnBody : public RDxBody {
  RSE_CLASS(ColumnBody)
 public:
  ColumnBody(MIxPartition* partition, const Column& column) : m_height(column.height), m_twist(column.twist) {
    // Has to come before Model, which takes the key of the column from the body.
    SetBody(MIxBODY(partition->Handle(Body).Value()));
    Model();
  }
  // Models nothing, as height and twist are still 0 here; BodyNodes::GetModelerBody does it later.
  explicit ColumnBody(const RSeStream* stream) : RDxBody(stream) {}

  MIxBODY Model() const {
    // May run more than once for a body: it overwrites the entry with the same numbers.
    s_columns[GetBody().Value() >> 32] = {m_height, m_twist};
    return GetBody();
  }

 private:
  double m_height = 0, m_twist = 0;
};

RSE_REGISTER_FIELDS(ColumnBody, RDxBody, RSeField(&Self::m_height), RSeField(&Self::m_twist))

class BodyNodes : public PMxBodyNode::Extra {
 public:
  BodyNodes() : Extra(true) {}

 private:
  void PopulateBodyDL(PMxBodyNode* node) override {
    const MIxBODY body = node->GetBody()->GetBody();
    TGxBodyDisplayList& list = *node->GetBodyDL();
    list.SetBody(body);
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
  }

  // When a loaded part is activated: models the body again.
  void GetModelerBody(PMxBodyNode* node, RSeRef<RDxBody> body) override {
    // Bodies of other classes are left alone.
    if (const auto* column = RSe::Cast<ColumnBody>(body.GetTarget())) node->SetStoredModelerBody(column->Model());
  }
} s_bodyNodes;

void Draw(TGxSceneNode* part, const BBox& what, const char* path) {
  GRxDisplay display({0, 0, 400, 400});
  GRxSoftwareTarget target(&display, GRxSoftwareTarget::Smooth);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(part, &view);
  view.GetCamera().SetPositionTargetUpVector({3, -7, 5}, {}, OlGeVector3d::kZAxis);
  view.GetCamera().Fit(what, 1);
  target.Clear(GRxBuffer::ColorAndDepth);
  walk.Frame();
  // Read after Frame and reset at once, so that the next picture counts its own faces.
  std::printf("%d faces made\n", std::exchange(s_facesMade, 0));
  if (!target.SaveImage(FromUtf8(path))) throw std::runtime_error(std::string("cannot write ") + path);
}

int main(int count, char** arguments) try {
  if (count != 3) throw std::runtime_error("usage: modeller PICTURE CLOSER_PICTURE");
  DisplayPreferences().SetMaxFacetingMagnification(100);

  RSeDatabase document;
  RSeSegment *graphics = document.CreateSegment(u"Graphics"), *model = document.CreateSegment(u"Model");
  auto* part = RSe::New<PMxPartNode>(graphics, RSe::New<RDxPart>(model));
  graphics->AddRoot(part);
  auto* body = RSe::New<ColumnBody>(model, RSe::New<MIxPartition>(model), Column{30, 1.5});
  part->AddChild(RSe::New<PMxBodyNode>(graphics, part, body, true, PMxBodyNode::None));
  // The box of the whole column: largest radius 12, height 30.
  Draw(part, {{-12, -12, 0}, {12, 12, 30}}, arguments[1]);

  RSeDatabase loaded;
  FWxSceneDoc scene(&loaded, IFxDocument::Part);
  loaded.Restore(document.Save());
  auto* again = RSe::Cast<PMxPartNode>(scene.SceneRoot().GetTarget());
  // Has to come before drawing: it leads to GetModelerBody and so to Model, without which ColumnOf
  // would not know a column loaded in a new run.
  again->Activate();
  // Frames a piece of the upper rim, with z from 26 to 32 around the height of 30.
  Draw(again, {{-2, -12, 26}, {4, -6, 32}}, arguments[2]);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
