// A window may show a document in a group of its own, to cut or fade it there alone. All else looks as in any window.
#include "app/annotations/PartAnnotations.h"
#include "app/glyphs/Interfaces.h"
#include "bodydl/analysis/TGxToleranceAnalysisAttribute.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/services/IFx3daUtils.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "modelnodes/mesh/KWxMeshDLNode.h"
#include "tests/modelnodes/assembly/AssemblyFixture.h"
#include "tests/modelnodes/mesh/MeshFixture.h"
#include "tests/support/LoggedView.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

// What and where, to a tenth of a unit.
using Seen = std::multiset<std::string>;

class OwnGroup : public MachineTest {
 protected:
  // The group is a transient node made by this fixture, so the fixture also destroys it. The top
  // node below it belongs to the base class and is still alive at this point.
  ~OwnGroup() override { m_group->Destroy(false); }

  // What any window shows.
  Seen ExpectAlike(const char* what) {
    // Draws the top node by itself and again below the group, and returns the first result so that
    // a test can also compare one state with another.
    const Seen seen = SeenBelow(&top.Node());
    EXPECT_EQ(SeenBelow(m_group), seen) << what;
    return seen;
  }

  TGxScenePath PathOf(TGxSceneNode& ofCube, bool isInGroup) const {
    TGxScenePath path;
    // The group is the one difference between the two paths; from the top node down they are
    // equal.
    if (isInGroup) path.Push(m_group);
    path.Push(&top.Node());
    path.Append(top.PathOf({single}));
    path.Push(&cube.Node());
    path.Push(&ofCube);
    return path;
  }

 private:
  static Seen SeenBelow(TGxSceneNode* root) {
    Seen seen;
    for (const GRxPrimitive& drawn : LoggedView(root).Frame()) {
      const BBox box = drawn.bounds.TransformedBy(drawn.state->modelingMatrix);
      std::ostringstream text;
      // Primitives without indices are described by their points, so the larger of both sizes is
      // taken. Being a multiset, Seen also notices when something is drawn twice.
      text << drawn.kind << " of " << std::max(drawn.indices.size(), drawn.points.size());
      // The corners are written in x and y, rounded to tenths: 0.53 becomes 5. Height is left out,
      // and an empty box adds no corners at all.
      for (const OlGePoint3d& corner : {box.min, box.max})
        if (!box.IsEmpty()) text << ", " << std::lround(corner.x * 10) << ' ' << std::lround(corner.y * 10);
      seen.insert(text.str());
    }
    return seen;
  }

  // The initializer runs after the base class is built, so top can already be added as a child.
  TGxGroupNode* m_group = [this] {
    auto* group = RSe::New<TGxGroupNode>(RSe::TransientSegment());
    group->AddChild(&top.Node());
    return group;
  }();
};

// What the model says about the tolerances of a part's faces.
struct Tolerances : IFx3daUtils {
  std::vector<MIxDualCurrency> faces;
  void GetToleranceFaces(std::vector<MIxDualCurrency>& result, bool&) const override { result = faces; }
};

TEST_F(OwnGroup, ShowsWhatIsEditedInPlaceAsEveryWindowDoes) {
  top.SetPosition({left, second}, At(0, -9));
  Drill({right, first});
  PartAnnotations(cubeDocument)
      .Add({Annotation::LeaderText, body.GetBody(), {}, {0}, {{0.5, 0.5, 0}}, {2, 2, 0}, u"deburr"});

  auto* client = RSe::New<KWxMeshDLNode>(&cube.Node());
  auto* mesh = RSe::New<TGxDisplayListIndexedMesh>(client);
  mesh->SetPoints(CubeScan(5).points);
  mesh->SetIndices(CubeScan().triangles);
  client->GetDisplayList()->Add(mesh);
  // The mesh shows up in an edit context alone, which gives the comparison something that comes
  // and goes with the activation.
  client->SetOnlyInEditContext(true);
  cube.Node().AddChild(client);

  Tolerances tolerances;
  for (const MIxFACE& face : mix::get_all_faces(body.GetModelerBody()))
    tolerances.faces.emplace_back(face, MIxDualCurrency::c_anyType);

  const Seen before = ExpectAlike("nothing is edited");
  for (const InstanceIds& edited : {InstanceIds{left}, {right, first}, {single}}) {
    top.Activate(edited);
    // Being alike is not enough, since a group that ignored the activation might go unnoticed if
    // the window did so too. Each activation must also change the picture.
    EXPECT_NE(ExpectAlike("edited in place"), before);
  }
  RSeInterfaceSet& services = *RSe::InterfaceSet(&cubeDocument.Database());
  services.Remove(UTxGuidForIFx3daUtils);
  services.Add(UTxGuidForIFx3daUtils, &tolerances);
  PushAttr<TGxToleranceAnalysisAttribute>(cube.Node());
  const Seen plain = ExpectAlike("with tolerances");
  EXPECT_GT(plain.size(), before.size());
  // The service set keeps a pointer to the local tolerances, while the document belongs to the
  // fixture and outlives them, so they are taken out before the test ends.
  services.Remove(UTxGuidForIFx3daUtils);
  top.Activate({});
}

// Wherever it was picked.
TEST_F(OwnGroup, APickedInterfaceIsNoPartnerOfItself) {
  KWxCompInterfaceNode& face = AddInterface(cube, u"Face", ConstraintModel::Mate, {});
  for (const bool isPickedInGroup : {false, true}) {
    InterfaceSession session(top);
    ASSERT_TRUE(session.SeekPartnerOf(PathOf(face, isPickedInGroup)));
    const Seen shown = ExpectAlike(isPickedInGroup ? "picked in the group" : "picked in another window");
    // Such a text ends with both corners at 0 0, which means something drawn within 0.05 of the
    // origin in x and y. The leading blank keeps 10 0 from matching.
    EXPECT_EQ(std::ranges::count_if(shown, [](const std::string& each) { return each.ends_with(" 0 0, 0 0"); }), 0);
  }
}

}  // namespace
