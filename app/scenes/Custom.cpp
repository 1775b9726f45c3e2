/*
 * Draws custom bodies, construction bodies, a body set, client graphics and a body wrapper, first
 * shaded and then as wireframes. For each style the scene hands one Sheet to five functions, and
 * each of these builds a document of its own and shows it. Sheet gives out its panels in the order
 * of the calls: three for the fixture, one each for the next three and two for the last, which
 * fills the 4 by 2 canvas. A further call of Show needs a larger canvas.
 */
#include "app/custom/ConstructionBodies.h"
#include "app/custom/OtherBodies.h"
#include "app/mesh/Scanner.h"
#include "app/model/Document.h"
#include "app/model/MachineParts.h"
#include "app/model/Part.h"
#include "app/model/Places.h"
#include "app/model/UserSettings.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/mesh/KWxMeshDLNode.h"
#include "modelnodes/part/PMxBodyNodeWrapper.h"

#include <memory>
#include <numbers>

namespace {

// The panels of one picture, all shaded or all as wireframes.
class Sheet {
 public:
  explicit Sheet(bool isWireframe) : m_isWireframe(isWireframe) {}

  Canvas canvas{4, 2, 460, 340};

  // The caller's act runs when the view has its direction but before the final drawing, so what it
  // changes in the scene is seen in the same panel.
  template <class Act>
  void Show(RSeRef<TGxSceneNode> root, const WString& caption, Act act) {
    CanvasView view(canvas, m_panel, root);
    // A wireframe is what remains when faces and shading are switched off.
    view.Context().SetRenderStyle(TGxRenderStyle::Faces | TGxRenderStyle::Shaded, !m_isWireframe);
    act(view.From({0.45, -1, 0.65}));
    view.Draw();
    canvas.Caption(m_panel++, caption);
  }
  void Show(RSeRef<TGxSceneNode> root, const WString& caption) {
    Show(root, caption, [](CanvasView&) {});
  }

 private:
  bool m_isWireframe;
  std::int32_t m_panel = 0;
};

// Marks the faces that clicks all over the view find on a node. Answers how many.
int MarkPickedFaces(CanvasView& view, TGxCustomBodyNode& node) {
  // The view is drawn here for the picking; the marks appear when Show draws it once more.
  view.Draw();
  int marked = 0;
  // x runs from 0.05 to 0.97 and y from 0.1 to 0.98, which makes 24 by 23, or 552 clicks. A face
  // that shows smaller than the step of 0.04 can be missed.
  for (double x = 0.05; x < 1; x += 0.04)
    for (double y = 0.1; y < 1; y += 0.04)
      for (const TGxSelectionContextBase::Hit& hit : PickAt(view, {x, y})) {
        auto* face = RSe::Cast<TGxBodyDLEntity>(hit.selection->GetItem().GetTarget());
        // The clamps share one body, so the face alone does not tell which clamp was hit; the end
        // of the path does.
        if (!face || hit.path.Top() != &node) continue;
        // The colour pushed below doubles as the mark: a face hit by many clicks is counted once.
        // A face that had a colour before is passed over as well.
        if (face->GetAttributes(true)->Find(TGxPrimitiveAttrType::ColorMaterial)) continue;
        face->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(face, GRxMaterial(GRxColor(0, 0.5f, 1, 1)), 100));
        ++marked;
      }
  // The faces were changed beneath the node, so the body's coalesced lists and the node's colour
  // are both invalidated, once for all the marks.
  node.GetBodyDL()->InvalidateCoalesced();
  node.Invalidate(false, TGxSceneNode::Color);
  return marked;
}

int ShowFixture(Sheet& sheet) {
  Document document;
  Part part(document);
  part.Add(mix::make_box(document.Partition(), {27, 10, 1}, At(-13.5, -5, -1)));
  // Handed over once and placed three times. Slicing, fading and selection are set on the nodes,
  // so the clamps can differ although their geometry is shared.
  TGxCustomBodyRef& body = HandOver(document, MakeBody(document.Partition(), Flange{}));
  AddRenderStyle(document, u"Brass", Metal({0.9f, 0.6f, 0.2f, 1}));
  const auto clampAt = [&](double x) -> TGxCustomBodyNode& {
    TGxCustomBodyNode& clamp = PlaceCustomBody(document, body, At(x, 0, 0));
    clamp.SetRenderStyleName(u"Brass");
    return clamp;
  };
  clampAt(-8.5).SetAllowSlicing(true);
  TGxCustomBodyNode& whole = clampAt(0);
  clampAt(8.5).SetTransparentInInactiveMode(true);

  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 0, 0}, OlGeVector3d::kYAxis));
  sheet.Show(document.SceneRoot(), u"clamps of one body: the left may be cut");
  // Taken off before the part is saved; otherwise the loaded copy and the picking panel would be
  // cut too.
  part.Node().DetachAttribute(section);

  // The inactive role goes to a loaded copy, so the original stays active for the picking further
  // down.
  Document loaded(part.Save());
  PushAttr<PMxPartRoleAttr>(Part(loaded).Node(), PMxPartRoleAttr::EnabledInactive);
  sheet.Show(loaded.SceneRoot(), u"loaded and inactive: the right one fades");

  std::vector<TGxBodyDLEntity*> entities;
  whole.GetBodyDL()->GetDLEntities(0, entities);
  // Selection is opened for the children and then narrowed one by one: an entity stays selectable
  // if it is a face and not a curved one, which rules out edges.
  whole.SetChildrenAreSelectable(true);
  for (TGxBodyDLEntity* entity : entities)
    whole.SetChildSelectable(entity, entity->IsFace() && !entity->IsCurvedFace());
  int picked = 0;
  sheet.Show(document.SceneRoot(), u"only flat faces are selectable",
             [&](CanvasView& view) { picked = MarkPickedFaces(view, whole); });
  return picked;
}

void ShowConstruction(Sheet& sheet) {
  Document document;
  Part(document).Add(MakeBody(document.Partition(), Flange{}), Metal({0.9f, 0.6f, 0.2f, 1}));
  ConstructionBodies room(document);
  for (int i = 0; i < 6; ++i) {
    // Six places 60 degrees apart. Each body is first moved 2.6 outwards and 0.8 up and then
    // turned about the axis, so they stand in a ring.
    const OlGeMatrix3d around = OlGeMatrix3d::rotation(i * std::numbers::pi / 3, OlGeVector3d::kZAxis);
    room.Add(mix::make_cone(document.Partition(), 0.7, 0.7, 3, around * At(2.6, 0, 0.8)));
  }
  sheet.Show(document.SceneRoot(), u"construction bodies: room for a wrench");
}

void ShowBodySet(Sheet& sheet) {
  Document document;
  BodySet set(document, At(3, 0, 0));
  set.Add(MakeBody(document.Partition(), SpurGear{}));
  // The turn of pi/16 is half the pitch of 16 teeth (a full pitch is pi/8), so that a gap instead
  // of a tooth points at the first gear.
  set.Add(MakeBody(document.Partition(), SpurGear{.teeth = 16, .bore = 1.6, .holeCount = 0},
                   At(5.25, 0, 0) * OlGeMatrix3d::rotation(std::numbers::pi / 16, OlGeVector3d::kZAxis)),
          false);

  // The plane's node shows nothing by itself.
  auto* frame = RSe::New<TGxDisplayListNode>(document.Graphics());
  const OlGePoint3d corners[] = {{-7.5, -4.5, 0}, {5.5, -4.5, 0}, {5.5, 4.5, 0}, {-7.5, 4.5, 0}};
  // The modulo closes the frame: the last line runs from corner 3 back to corner 0.
  for (int i = 0; i < 4; ++i)
    TGxDisplayListBuilder::GenItemLine(frame->GetDisplayList(), corners[i], corners[(i + 1) % 4]);
  frame->GetDisplayList()->PushAttribute(RSe::New<TGxColorMaterialPrimAttr>(frame, GRxColor(0.8f, 0.5f, 0, 1), 0));
  // The corners are given in the coordinates of the sketch plane. The instance carries them to
  // where the set's plane lies.
  document.SceneRoot()->AddChild(RSe::New<TGxInstanceNode>(frame, set.SketchPlane().Matrix(nullptr), frame));
  sheet.Show(document.SceneRoot(), u"a body set on its sketch plane");
}

void ShowClientGraphics(Sheet& sheet) {
  Document document;
  Part part(document);
  part.SetColor({0.4f, 0.7f, 0.45f, 1});
  part.Add(MakeBody(document.Partition(), Bush{}, At(-3, 1.5, 0)));
  const Scan cover = ScanSheet(5, 3, 0.9, 16);
  auto* client = RSe::New<KWxMeshDLNode>(document.Graphics());
  auto* mesh = RSe::New<TGxDisplayListIndexedMesh>(client);
  // The triangles are indices into these points, so both must come from the same scan.
  mesh->SetPoints(cover.points);
  mesh->SetIndices(cover.triangles);
  client->GetDisplayList()->Add(mesh);
  // The mesh has no colour of its own; as a child of the part's node it takes the part's.
  part.Node().AddChild(client);
  sheet.Show(document.SceneRoot(), u"client graphics in the part's colour");
}

void ShowOneOfSeveral(Sheet& sheet) {
  Document document;
  const RSeRef<MIxPartition> partition = document.Partition();
  PMxBodyNode& all =
      AddSeveralBodies(document, {MakeBody(partition, Flange{}), MakeBody(partition, Bush{}, At(6, 0, 0)),
                                  MakeBody(partition, HexNut{.diameter = 1.6}, At(2, -5.5, 0))});
  sheet.Show(document.SceneRoot(), u"three bodies in one node");

  std::vector<std::uint32_t> ids;
  all.GetNodeIds(ids);
  // The wrapper is made in the transient segment and owned here. It is declared after the document
  // and so destroyed before it, and it has to live until the drawing below is done. Taking ids[0]
  // needs at least one body.
  const std::unique_ptr<PMxBodyNodeWrapper> one(RSe::New<PMxBodyNodeWrapper>(RSe::TransientSegment(), &all, ids[0]));
  // With the common node hidden, what the second panel shows comes from the wrapper.
  all.SetInvisible(nullptr, false);
  Part(document).Node().AddChild(one.get());
  sheet.Show(document.SceneRoot(), u"one of them, shown by a wrapper");
}

}  // namespace

SCENE(custom, "clamps that share a body: cut, faded and picked; construction bodies, a body set, a wrapper") {
  const UserSettings settings;
  constexpr std::uint32_t c_seeThrough = 0x200000;
  DisplayPreferences().SetEnabledDisplayStyle(c_seeThrough, true);
  for (const bool isWireframe : {false, true}) {
    // A new sheet for each style starts again with an empty canvas at panel 0.
    Sheet sheet(isWireframe);
    const int picked = ShowFixture(sheet);
    ShowConstruction(sheet);
    ShowBodySet(sheet);
    ShowClientGraphics(sheet);
    ShowOneOfSeveral(sheet);
    pictures.Save(sheet.canvas, isWireframe ? u"custom-wireframe" : u"custom",
                  std::to_string(picked) + " faces picked");
  }
}
