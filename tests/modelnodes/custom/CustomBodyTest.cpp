/*
 * Checks nodes that show a body handed over by a client. Several nodes can share one reference,
 * which owns the body and counts them: the body lives until the last node goes, also after copying
 * and loading. Further tests cover which colour wins, fading, slicing, picking and storage. Most
 * use one cube with edges of 2, placed by the fixture, so an area of 24 means that it is shown
 * whole and once.
 */
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "host/framework/services/IFxXLayerUtil.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/modeler/bodies/RSeSolidEntityWrapper.h"
#include "host/modeler/bodies/mix.h"
#include "host/runtime/RSeCodec.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "modelnodes/custom/TGxCustomBodyRef.h"
#include "tests/modelnodes/OtherBodiesFixture.h"
#include "tests/support/Colors.h"
#include "tests/support/OldVersion.h"

#include <numbers>

namespace {

using Role = PMxPartRoleAttr;
// The colour expected of a node with no style or colour of its own: 192 / 255 is 0.7529.
constexpr GRxColor c_grey{0.7529f, 0.7529f, 0.7529f, 1};

class CustomBodyTest : public OtherBodiesTest {
 protected:
  // The order matters: the reference takes over the body, and the node is placed with that
  // reference.
  MIxBODY body = Cube();
  RSeRef<TGxCustomBodyRef> reference = &HandOver(document, body);
  TGxCustomBodyNode& node = PlaceCustomBody(document, *reference.GetTarget());
  RecordedView view{document};

  GRxMaterial Material() {
    Refresh();
    return view.Frame(GRxPrimitive::Triangles).at(0).state->material;
  }

  // Takes the first child of the loaded part, so it finds the node that was placed first, even if
  // others share its body.
  static TGxCustomBodyNode& NodeIn(Document& loaded) {
    const RSeRef<TGxInstanceNode> instance(Part(loaded).Node().GetChildren().at(0));
    return *RSeRef<TGxCustomBodyNode>(instance->InstancedNode()).GetTarget();
  }
};

TEST_F(CustomBodyTest, TheBodyGoesWithTheLastNodeAndItsKeepersAreTold) {
  struct Layer : IFxXLayerUtil, RSeStaticInterface {
    Layer() : RSeStaticInterface(UTxGuidForIFxXLayerUtil) {}
    void OnDelete(RSeSolidEntityWrapper* wrapper) override { told.push_back(wrapper->GetEntity()); }
    std::vector<MIxENTITY> told;
  } layer;
  RSeSolidEntityContainer container;
  document.Model()->SetContainerObject(&container);

  // A wrapper is made only for an id other than 0, but the layer is told of the body in both
  // rounds, once and only when the second node goes. The exchange empties the list for the next
  // round.
  for (const std::uint32_t id : {0u, 7u}) {
    const MIxBODY own = Cube();
    auto* first = RSe::New<TGxCustomBodyNode>(document.Graphics(), own, id);
    const RSeRef<TGxCustomBodyRef> shared = first->GetBodyRef();
    auto* second = RSe::New<TGxCustomBodyNode>(document.Graphics(), shared.GetTarget());
    EXPECT_EQ(second->GetNodeId(), id);
    EXPECT_EQ(container.GetWrappers().size(), id ? 1u : 0u);
    delete first;
    EXPECT_TRUE(mix::is_BODY(own));
    delete second;
    EXPECT_FALSE(mix::is_BODY(own) || shared.HasTarget());
    EXPECT_TRUE(container.GetWrappers().empty());
    EXPECT_EQ(std::exchange(layer.told, {}), std::vector<MIxENTITY>{own});
  }
  // The container is local to this test, so the model must let go of it before it is destroyed.
  document.Model()->SetContainerObject(nullptr);
}

TEST_F(CustomBodyTest, EachCopyCountsItselfIn) {
  TGxCustomBodyNode& twin = PlaceCustomBody(document, *reference.GetTarget());
  // Copied alone, the node keeps using the original reference. Deleting the copy takes back its
  // own count only, so the original must survive.
  std::vector<RSeVMeta*> copies = RSeCloneCommander().Copy({&node}, document.Graphics());
  EXPECT_EQ(RSe::Cast<TGxCustomBodyNode>(copies[0])->GetNodeId(), node.GetNodeId());
  delete copies[0];

  // Copied along with their reference, both nodes count on the new one. It outlives the first
  // deletion and goes with the second, while the original is untouched.
  copies = RSeCloneCommander().Copy({&node, &twin, reference.GetTarget()}, document.Graphics());
  const RSeRef<TGxCustomBodyRef> copied = RSe::Cast<TGxCustomBodyRef>(copies[2]);
  delete copies[0];
  EXPECT_TRUE(copied.HasTarget() && mix::is_BODY(body));
  delete copies[1];
  EXPECT_FALSE(copied.HasTarget());
  EXPECT_TRUE(reference.HasTarget());
}

TEST_F(CustomBodyTest, FacesBringTheirEdgesAndVerticesOnce) {
  auto* all = RSe::New<TGxCustomBodyNode>(document.Graphics(), reference.GetTarget(), mix::get_all_faces(body));
  std::vector<TGxBodyDLEntity*> faces, edges, vertices;
  all->GetFaces(faces);
  all->GetEdges(edges);
  all->GetVertices(vertices);
  // The six faces of a cube name 24 edges and 24 corners. Each edge is shared by two faces and
  // each corner by three, which leaves 12 and 8.
  EXPECT_EQ(std::tuple(faces.size(), edges.size(), vertices.size()), std::tuple(6u, 12u, 8u));

  auto* none = RSe::New<TGxCustomBodyNode>(document.Graphics(), std::vector<MIxFACE>(), 3u);
  EXPECT_FALSE(none->GetBodyRef().HasTarget());
  EXPECT_TRUE(none->BoundingBox(nullptr).IsEmpty());
}

TEST_F(CustomBodyTest, ItsStyleHoldsOverItsNameOverItsOwnColour) {
  EXPECT_EQ(Material().GetColor(), c_grey);
  const GRxColor blue(0, 0, 1, 1);
  // The looks are added from weakest to strongest: own colour, style by name, style object,
  // material set on the faces. Each must win over those before it. The colour is looked at in two
  // frames, so it must also outlast a refresh.
  node.GetAttributes(7, true)->Push(RSe::New<TGxColorMaterialPrimAttr>(&node, blue, 1));
  for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(Material().GetColor(), blue);

  AddRenderStyle(document, u"Red", GRxMaterial(c_red));
  node.SetRenderStyleName(u"Red");
  EXPECT_EQ(Material().GetColor(), c_red);
  auto* style = RSe::New<FWxRenderingStyle>(document.Model(), u"Green");
  style->SetRenderAttributes(GRxMaterial(c_green));
  node.SetRenderStyle(style);
  EXPECT_EQ(Material().GetColor(), c_green);
  EXPECT_FALSE(node.FindAttribute(BodyGroup::Faces, TGxPrimitiveAttrType::ColorMaterial));

  node.GetBodyDL()->SetFaceMaterial(GRxMaterial(c_red), 2);  // the client's word for the faces
  EXPECT_EQ(Material().GetColor(), c_red);
}

TEST_F(CustomBodyTest, FadesWithItsPartOnlyWhenAsked) {
  part.SetColor(c_green);
  preferences.SetBackgroundOpaquePercentage(30);
  preferences.SetEnabledDisplayStyle(0x200000, true);
  const auto role = PushAttr<Role>(part.Node());
  // Only an inactive part whose node asks for it fades, to the 30 percent set above, hence 0.3. In
  // the background the node takes the colour of the scheme instead and stays opaque.
  const struct {
    std::int32_t role;
    bool fades;
    GRxColor color;
    float opacity;
  } cases[] = {{Role::Active, true, c_green, 1},
               {Role::EnabledInactive, false, c_green, 1},
               {Role::EnabledInactive, true, c_green, 0.3f},
               {Role::Background, true, CurrentScheme().GetBackgroundComponentColor(), 1}};
  for (const auto& expected : cases) {
    SCOPED_TRACE(&expected - cases);
    role->SetRole(expected.role);
    node.SetTransparentInInactiveMode(expected.fades);
    EXPECT_EQ(Material().GetColor().red, expected.color.red);
    EXPECT_FLOAT_EQ(Material().GetTransparency(), expected.opacity);
  }
}

TEST_F(CustomBodyTest, IsCutWhereThatIsAllowedOrImposed) {
  node.SetSelectable(true);
  const auto section = CutInHalf();
  const struct {
    bool allows;
    std::int32_t priority;
    bool hasCapMaterial, isCut;
  } cases[] = {{false, 0, true, false}, {true, 0, true, true}, {false, 2000, true, true}, {true, 0, false, true}};
  // A section cuts the node if the node allows it or, as the third row shows, if its priority is
  // 2000. The cap measures 2 by 2, so 4. Without a cap material the body is still cut but stays
  // open, so the cap area is 0 while the pick lands above 0.5.
  for (const auto& given : cases) {
    SCOPED_TRACE(&given - cases);
    node.SetAllowSlicing(given.allows);
    section->SetPriority(given.priority);
    section->SetCapMaterial(given.hasCapMaterial ? GRxMaterial() : GRxMaterial::notAMaterial);
    Refresh();
    EXPECT_NEAR(CapArea(), given.isCut && given.hasCapMaterial ? 4 : 0, 1e-3);
    EXPECT_EQ(PickedHeight(view) > 0.5, given.isCut);
  }
}

TEST_F(CustomBodyTest, AWireframeHasNoFaces) {
  view.context.SetRenderStyle(TGxRenderStyle::Faces | TGxRenderStyle::Shaded, false);
  EXPECT_EQ(ShownArea(view), 0);
  // Twelve edges of length 2, all in one primitive.
  EXPECT_DOUBLE_EQ(LengthOf(view.Frame(GRxPrimitive::Lines).at(0)), 24);
}

TEST_F(CustomBodyTest, ShowsWhileItsPartIsRolledBack) {
  const PMxBodyNode& solid = part.Add(Cube());
  // Rolled back, the part shows a cube with edges of 1 and area 6 in place of its solid. The
  // custom body keeps its 24 throughout.
  part.RollBack({{solid.GetNodeId(), mix::make_box(document.Partition(), {1, 1, 1})}});
  EXPECT_NEAR(ShownArea(view), 24 + 6, 1e-3);
  part.RollForward();
  EXPECT_NEAR(ShownArea(view), 24 + 24, 1e-3);
}

TEST_F(CustomBodyTest, OnlyWhatIsSelectableIsPicked) {
  EXPECT_EQ(PickedHeight(view), -1);
  node.SetChildrenAreSelectable(true);
  EXPECT_NEAR(PickedHeight(view), 0, 1e-6);
  std::vector<TGxBodyDLEntity*> faces;
  node.GetFaces(faces);
  // The bottom face has its centre at z = 0 and drops out, while the sides at 1 and the top at 2
  // stay selectable. The pick then passes through the bottom and lands on the top.
  for (TGxBodyDLEntity* face : faces) node.SetChildSelectable(face, face->BoundingBox().Center().z > 0.5);
  EXPECT_NEAR(PickedHeight(view), 2, 1e-6);
  EXPECT_FALSE(node.GetChildSelectable(nullptr));
}

TEST_F(CustomBodyTest, LoadsWithItsLookAndItsCount) {
  AddRenderStyle(document, u"Red", GRxMaterial(c_red));
  node.SetRenderStyleName(u"Red");
  node.SetPrivateFlags(4, true);
  // A second node on the same body brings the loaded area to 48. It also keeps the body alive once
  // the first loaded node is destroyed, which shows that the count was restored.
  PlaceCustomBody(document, *reference.GetTarget());
  Document loaded(part.Save());
  EXPECT_NEAR(ShownArea(loaded), 48, 1e-6);
  TGxCustomBodyNode& first = NodeIn(loaded);
  EXPECT_EQ(RecordedView(loaded).Frame(GRxPrimitive::Triangles).at(0).state->material.GetColor(), c_red);
  EXPECT_FALSE(first.IsPrivateFlagsOn(4));
  const MIxBODY shared = first.GetBody();
  first.Destroy(false);
  EXPECT_TRUE(mix::is_BODY(shared));
}

TEST_F(CustomBodyTest, IsShownAndStoredAsItWasChangedLast) {
  const auto drill = [](TGxCustomBodyNode& shown, double radius) {
    mix::set_hole(shown.GetBody(), radius);
    shown.PopulateBodyDL(shown.GetBody());
  };
  // A hole through the cube takes away two discs of 2πr² together and adds a wall of 4πr. For 0.5
  // that gives about 28.7, for 0.8 about 30.0, so a tolerance of 0.3 allows for facets and still
  // tells them apart.
  const auto areaWithHole = [](double radius) { return 24 + 2 * std::numbers::pi * radius * (2 - radius); };
  drill(node, 0.5);
  Document loaded(part.Save());
  EXPECT_NEAR(ShownArea(loaded), areaWithHole(0.5), 0.3);
  drill(NodeIn(loaded), 0.8);
  EXPECT_NEAR(ShownArea(loaded), areaWithHole(0.8), 0.3);
  Document again(Part(loaded).Save());
  EXPECT_NEAR(ShownArea(again), areaWithHole(0.8), 0.3);
}

TEST_F(CustomBodyTest, AnOldNodeTakesItsIdWhenItIsDrawn) {
  // The old layout stores the display lists themselves, so they have to be filled before the node
  // is written. It holds no id, which is why the loaded node reports 0 until it has been drawn.
  node.GetBodyDL()->FillInRequiredDisplayLists();
  StoreAs<TGxCustomBodyNode>(document, 1, [&](const TGxCustomBodyNode&, RSeStream& stream) {
    stream.Write(reference);
    RSeCodec<TGxBodyDisplayList>::Save(*node.GetBodyDL(), stream);
    stream.Write(true);
  });
  Document loaded(part.Save());
  EXPECT_EQ(NodeIn(loaded).GetNodeId(), 0u);
  EXPECT_NEAR(ShownArea(loaded), 24, 1e-6);
  EXPECT_EQ(NodeIn(loaded).GetNodeId(), node.GetNodeId());
}

}  // namespace
