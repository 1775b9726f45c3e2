/*
 * Builds a small machine of unit cubes in a scratch folder and turns what a view draws, picks or
 * dumps into plain values that tests can compare. A part holds one cube, a pair places it twice,
 * and the top assembly places the part, the pair and a pattern, so one body shows in nine places.
 * Tests edit through Machine, draw through CubesIn and compare the result with AsPlacedBut, which
 * starts from the list for the untouched machine.
 */
#pragma once

#include "app/assembly/Workspace.h"
#include "app/model/Places.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/CStringArray.h"
#include "host/platform/Files.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "tests/support/Colors.h"
#include "tests/support/PartFixture.h"
#include "tests/support/Settings.h"

#include <algorithm>
#include <set>
#include <string>

// What a frame shows of unit cubes, by their lowest corners: "10 2", "10 2 red", "10 2 drilled".
using Cubes = std::multiset<std::string>;
inline Cubes CubesIn(RecordedView& view) {
  view.context.GetCamera().Fit(BBox({-5, -5, -5}, {45, 45, 5}), 4.0 / 3);
  Cubes cubes;
  for (const GRxPrimitive& faces : view.Frame(GRxPrimitive::Triangles)) {
    // The bounds are in the body's own frame; the modelling matrix carries them to where the
    // occurrence stands, and rounding makes a stable key.
    const OlGePoint3d corner = faces.bounds.TransformedBy(faces.state->modelingMatrix).min;
    // Red is judged by a green below 0.1 alone. A plain cube has 6 faces of 2 triangles, so 3 * 12
    // = 36 indices, and a hole needs more.
    cubes.insert(std::to_string(std::lround(corner.x)) + ' ' + std::to_string(std::lround(corner.y)) +
                 (faces.state->material.GetColor().green < 0.1 ? " red" : "") +
                 (faces.indices.size() > 3 * 12 ? " drilled" : ""));
  }
  return cubes;
}

// The occurrences that a ray from above meets.
inline std::set<InstanceIds> PickedAt(RecordedView& view, double x, double y) {
  TGxSelectionContextBase pick(&view.context);
  pick.PickPoint({x, y, 10});
  pick.PickDirection(-OlGeVector3d::kZAxis);
  pick.Aperture(1e-3);
  view.walk.Select(&pick);
  std::set<InstanceIds> picked;
  for (const TGxSelectionContextBase::Hit& hit : pick.Hits()) picked.insert(OccurrenceAlong(hit.path));
  return picked;
}

inline std::string DumpOf(auto& object) {
  CStringArray lines;
  object.AddToDump(lines);
  std::string text;
  for (const WString& line : lines) text += ToUtf8(line) + '|';
  return text;
}

inline std::string DumpedAttribute(IDumpObj& object, const WString& name) {
  RSeDumpAttrs attrs;
  object.Dump_Attributes(attrs);
  const auto found = std::ranges::find(attrs.Attrs(), name, &std::pair<WString, WString>::first);
  return found == attrs.Attrs().end() ? "(none)" : ToUtf8(found->second);
}

// "top.assembly" has a cube at 0 0, a pair at 10 0 and one at 20 0, and two rows of two cubes from 0 10 on. In
// "pair.assembly" the second cube stands 2 behind the first.
class Machine {
 public:
  static inline const Cubes c_asPlaced{"0 0", "10 0", "10 2", "20 0", "20 2", "0 10", "2 10", "0 20", "2 20"};

  // Members are initialised in this order and build on earlier ones: the folder before the
  // workspace, the cube before the pair that places it, the pair before the top.
  ScratchFolder folder;
  Workspace workspace{folder.path};

  Document& cubeDocument = workspace.New(u"cube.part");
  Part cube{cubeDocument};
  PMxBodyNode& body = cube.Add(mix::make_box(cubeDocument.Partition(), {1, 1, 1}));

  Assembly pair = workspace.NewAssembly(u"pair.assembly");
  const std::uint32_t first = pair.Place(u"cube.part"), second = pair.Place(u"cube.part", At(0, 2));

  Document& document = workspace.New(u"top.assembly");
  Assembly top = Assembly::In(document);
  const std::uint32_t single = top.Place(u"cube.part");
  const std::uint32_t left = top.Place(u"pair.assembly", At(10)), right = top.Place(u"pair.assembly", At(20));
  const std::uint32_t rows =
      top.Repeat(u"cube.part", At(0, 10), {Repetition::Row(2, {0, 10, 0}), Repetition::Row(2, {2, 0, 0})});
  const InstanceIds repeated = top.InstancesOf(rows);

  PMxBodyNode& Drill(const InstanceIds& occurrence, double radius = 0.3) {
    const MIxBODY drilled = mix::make_box(document.Partition(), {1, 1, 1});
    mix::set_hole(drilled, radius);
    return *top.ReplaceBody(occurrence, body.GetNodeId(), drilled);
  }

  static Cubes AsPlacedBut(const Cubes& gone, const Cubes& come = {}) {
    Cubes cubes = come;
    // Both sides must be sorted, as multisets are. A name in gone that c_asPlaced lacks is ignored
    // without notice.
    std::ranges::set_difference(c_asPlaced, gone, std::inserter(cubes, cubes.end()));
    return cubes;
  }
};

// Writes down what the modeller's faceter is asked.
class FaceterLog {
 public:
  FaceterLog() {
    m_preferences.SetMinLoopDiameterFactor(1e-9);  // has the modeller note each face before it makes triangles
    mix::set_faceter_log(&m_calls);
  }
  ~FaceterLog() {
    mix::set_faceter_log(nullptr);
    // This writes through the reference, so all the shared display preferences return to their
    // defaults, not just the factor set above.
    m_preferences = {};
  }

  // Empties the log as it counts, so a call covers just the time since the one before.
  std::ptrdiff_t TakeFaces() { return std::ranges::count(std::exchange(m_calls, {}), "simplify_face"); }

 private:
  TGxDisplayPreferences& m_preferences = DisplayPreferences();
  std::vector<std::string_view> m_calls;
};

class MachineTest : public SettingsTest, public Machine {};
