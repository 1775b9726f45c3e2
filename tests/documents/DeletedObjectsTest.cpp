// What documents hold after things were changed and deleted.
#include "app/drawing/Drawing.h"
#include "app/drawingviews/ModelView.h"
#include "app/imported/ImportedItems.h"
#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/model/Part.h"
#include "app/sketch/Sketch.h"
#include "app/sketch/SketchNodes.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "tests/support/Colors.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

// Checks that edits which are undone or deleted leave no trace in the saved bytes. Each check
// saves a document, changes it, takes the change back and expects a saved size equal to the first.
// Parts go through a table of edits, each on a fresh document; the drawing is one document that
// gets a view and then imported items. Only sizes are compared, not contents.
MIxBODY Cube(Document& document) { return mix::make_box(document.Partition(), {1, 1, 1}); }

Sketch& AddSketch(Document& document) {
  // The sketch is made in the document's model segment and returned by reference. The caller has
  // to get rid of it, through its node or by deleting it.
  Sketch& sketch = *RSe::New<Sketch>(document.Model());
  sketch.Line(sketch.Point({}), sketch.Point({1, 1, 0}));
  return sketch;
}

TEST(DeletedObjects, LeaveNothingInAPart) {
  const struct {
    const char* what;
    std::function<void(Document&)> edit;
  } cases[] = {
      {"former colours",
       [](Document& document) {
         Part(document).SetColor(c_green);
         // Ends with the colour the part had before, so any growth comes from the green in
         // between.
         Part(document).SetColor(c_red);
       }},
      {"a body with a colour",
       [](Document& document) {
         const MIxBODY cube = Cube(document);
         Part(document).Add(cube, c_green).Destroy(false);
         // The node and the modeler body go separately, the node first.
         mix::delete_entity(cube);
       }},
      {"a sketch, by its node",
       [](Document& document) { Show(AddSketch(document), *document.SceneRoot().GetTarget()).Destroy(true); }},
      {"a sketch, by itself", [](Document& document) { delete &AddSketch(document); }},
      {"a decal that was taken off",
       [](Document& document) {
         PMxBodyNode& body = *FindChild<PMxBodyNode>(Part(document).Node()).GetTarget();
         const MIxFACE face = mix::get_all_faces(body.GetModelerBody()).at(0);
         PushAttr<Decal>(body, face, DrawSign(document.Graphics()), OlGeMatrix3d(), false);
         body.DetachAttribute(FindAttr<Decal>(body));
       }},
      {"a sketch with a traced picture",
       [](Document& document) {
         Sketch& sketch = AddSketch(document);
         SketchPicture traced;
         traced.embedded.reset(DrawSign(document.Model()).GetTarget());
         traced.width = traced.height = 1;
         sketch.Picture(std::move(traced));
         Show(sketch, *document.SceneRoot().GetTarget()).Destroy(true);
       }},
  };
  for (const auto& [what, edit] : cases) {
    Document document;
    Part part(document);
    part.SetColor(c_red);
    part.Add(Cube(document));
    // Measured with the red colour and one cube in place, so every edit must end in that same
    // state.
    const std::size_t before = part.Save().size();
    edit(document);
    EXPECT_EQ(part.Save().size(), before) << what;
  }
}

TEST(DeletedObjects, LeaveNothingInADrawing) {
  Document cube;
  Part(cube).Add(Cube(cube));
  // The view below names its model u"cube", so this stays alive for the whole test.
  const ViewedModel model(u"cube", cube);
  Drawing drawing;
  const std::size_t before = drawing.Save().size();
  auto& view = drawing.Add<sheet::ModelView>({.model = u"cube", .origin = {5, 5, 0}});
  // Shows that a view does add to the saved size; without this, the equality below could hold for
  // a view that was never stored.
  EXPECT_GT(drawing.Save().size(), before);
  // The reference view must not be used after this.
  view.Node()->Destroy(true);
  EXPECT_EQ(drawing.Save().size(), before);
  const imported::Linework lines{{{{0, 0, 0}, {1, 1, 0}}}};
  AddItem<imported::OrlaEntity>(drawing.SheetNode(), {u"2F", lines}).Node()->Destroy(true);
  AddItem<imported::Underlay>(drawing.SheetNode(), {lines}).Node()->Destroy(true);
  EXPECT_EQ(drawing.Save().size(), before);
}

}  // namespace
