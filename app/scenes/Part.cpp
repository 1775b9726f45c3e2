/*
 * Shows parts made of boxes, cones and tori in many states. The part scene selects, hides, cuts,
 * changes, saves and loads one document and then calls DrawStyles, which draws a second document
 * with various render styles, a section and two roles. The rollback scene exchanges a plate's body
 * for an earlier one and back again. The pictures of a scene share a document, so a state that the
 * next picture is not to show has to be ended first.
 */
#include "app/model/Part.h"

#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/scenes/Scenes.h"
#include "app/view/Canvas.h"
#include "app/view/Picking.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/framework/model/NMxThreadUtil.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

// In all the ways that a view may show it.
static void DrawStyles(Pictures& pictures) {
  const OlGeVector3d from(0.7, -1.5, 1.2);
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {12, 8, 1.6}));
  part.SetHole(plate, 2);
  part.Add(mix::make_cone(document.Partition(), 1.1, 0.8, 3.4, OlGeMatrix3d::translation({2, 4, 1.6})),
           {0.9, 0.6, 0.3, 1});
  part.Add(mix::make_torus(document.Partition(), 1.3, 0.5, OlGeMatrix3d::translation({10, 4, 1.6})),
           {0.5, 0.72, 0.5, 1});

  using Style = TGxRenderStyle;
  Canvas canvas(3, 2);
  const auto draw = [&](std::int32_t panel, std::uint32_t styles, const WString& caption) {
    CanvasView view(canvas, panel, document.SceneRoot());
    // Switches off all the styles used here first, so that a picture has only those it names,
    // whatever a new view starts with.
    view.Context().SetRenderStyle(Style::Faces | Style::Edges | Style::HiddenLines | Style::Shaded, false);
    view.Context().SetRenderStyle(styles, true);
    view.From(from).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, Style::Faces | Style::Shaded, u"shaded");
  draw(1, Style::Edges, u"wireframe");
  draw(2, Style::Faces | Style::Edges | Style::HiddenLines, u"hidden edges dashed");

  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  // The plane y = 4 halves the plate and holds the axes of the cone and the torus, which both
  // stand at y = 4, so one plane cuts all three bodies.
  section->SetPlane(0, OlGePlane({0, 4, 0}, OlGeVector3d::kYAxis));
  // Comes after the attribute has its final values and before the drawing, so that the picture is
  // made with them.
  part.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(3, Style::Faces | Style::Edges | Style::Shaded, u"a section through all bodies");
  // The Invalidate after the new role covers this change too, as nothing is drawn in between.
  section->SetSlicingMode(TGxSceneSliceCapAttr::Off);

  // Kept in a variable, because the same attribute is switched to Active for the last picture.
  const auto role = PushAttr<PMxPartRoleAttr>(part.Node(), PMxPartRoleAttr::EnabledInactive);
  part.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(4, Style::Faces | Style::Edges | Style::Shaded, u"while another part is edited");
  role->SetRole(PMxPartRoleAttr::Active);
  part.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(5, Style::Faces | Style::Edges, u"hidden edges left out");
  pictures.Save(canvas, u"part_styles", "3 bodies");
}

SCENE(part, "a part: its bodies, selected, hidden, cut, changed, saved and loaded") {
  const OlGeVector3d from(0.7, -1.5, 1.2);
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {12, 8, 1.6}));
  part.SetHole(plate, 1.2);
  // The place at z = 1.6 is the upper side of the plate, which is 1.6 thick, and the face is
  // chosen by its index in the body as it is after the hole was made. Index and place belong
  // together: whoever changes the plate has to look at both.
  PushAttr<Decal>(plate, mix::get_all_faces(plate.GetModelerBody())[1], DrawSign(document.Graphics()),
                  Placed({9.8, 1.7, 1.6}, OlGeVector3d::kXAxis, OlGeVector3d::kYAxis, 2.4), false);
  // Two equal radii make the cone a cylinder.
  const MIxBODY shaft = mix::make_cone(document.Partition(), 1, 1, 3.4, OlGeMatrix3d::translation({2, 2, 1.6}));
  const NMxThreadData thread{0.35, 1, {0, 0, 2.4}, {0, 0, 1}, {}, {}, true, true};
  // The thread is put on the first face in the body's list before the shaft is added, so the part
  // receives a body that already has it.
  NMxThreadUtil::SetThreads(mix::get_all_faces(shaft).front(), {thread});
  PMxBodyNode& pin = part.Add(shaft, {0.9, 0.6, 0.3, 1});
  part.Add(mix::make_torus(document.Partition(), 1.4, 0.5, OlGeMatrix3d::translation({9.6, 5.6, 1.6})),
           {0.3, 0.72, 0.4, 0.5f});

  Canvas canvas(3, 2);
  const auto draw = [&](std::int32_t panel, Document& shown, const WString& caption) {
    // A fixed box keeps the framing the same while bodies are hidden or changed. Its height of 5
    // is the top of the pin, 1.6 + 3.4.
    CanvasView(canvas, panel, shown.SceneRoot()).From(from, {{0, 0, 0}, {12, 8, 5}}).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, document, u"three bodies");

  {
    CanvasView view(canvas, 1, document.SceneRoot());
    // Drawn before the selection is attached, so that PickAt has a view to work on; the second
    // drawing then shows the selection.
    view.From(from).Draw();
    Selection selection(document.SceneRoot());
    // The places are bound to this direction and framing: with another camera the same numbers
    // would meet other parts of the bodies.
    for (const Place& place : {Place{0.245, 0.58}, Place{0.405, 0.339}}) selection.Add(PickAt(view, place));
    view.Walk().AddObserver(&selection);
    view.Draw();
    canvas.Caption(1, u"a face and an edge are selected");
  }

  pin.SetInvisible(nullptr, false);
  draw(2, document, u"the pin is hidden");
  // Shown again, since the later pictures and the saved part are to have all three bodies.
  pin.SetVisible(nullptr, false);

  const auto section = PushAttr<TGxSceneSliceCapAttr>(part.Node());
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0, 4, 0}, OlGeVector3d::kYAxis));
  part.Node().Invalidate(true, TGxSceneNode::Appearance);
  draw(3, document, u"cut through the middle");
  // The section ends here, so that the next two pictures show the part whole.
  section->SetSlicingMode(TGxSceneSliceCapAttr::Off);
  part.Node().Invalidate(true, TGxSceneNode::Appearance);

  part.SetHole(plate, 2.4);
  draw(4, document, u"the hole is larger");

  // Saved after the hole has grown to 2.4, so the loaded part is to look like the picture before
  // it.
  const RSeBytes stored = part.Save();
  Document loaded(stored);
  draw(5, loaded, u"saved and loaded");
  pictures.Save(canvas, u"part", "3 bodies, " + std::to_string(stored.size()) + " bytes stored");
  DrawStyles(pictures);
}

SCENE(rollback, "a part, and the same part as it was before its hole") {
  Document document;
  Part part(document);
  PMxBodyNode& plate = part.Add(mix::make_box(document.Partition(), {12, 8, 1.6}));
  part.SetHole(plate, 2.4);
  // Made in the same partition but not added to the part, so it is not seen until RollBack puts it
  // in the plate's place.
  const MIxBODY before = mix::make_box(document.Partition(), {12, 8, 1.6});

  Canvas canvas(3);
  const auto draw = [&](std::int32_t panel, const WString& caption) {
    CanvasView(canvas, panel, document.SceneRoot()).From({0.7, -1.5, 1.2}).Draw();
    canvas.Caption(panel, caption);
  };
  draw(0, u"now");
  // An entry pairs the id of a node with the body that is to stand in for its present one.
  part.RollBack({{plate.GetNodeId(), before}});
  draw(1, u"before the hole");
  part.RollForward();
  draw(2, u"now again");
  pictures.Save(canvas, u"rollback", "1 body");
}
