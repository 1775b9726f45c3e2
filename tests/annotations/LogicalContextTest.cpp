/*
 * Checks what an exporter can learn about a sheet from the logical contexts that its nodes
 * announce while they are drawn. Each test sets target.onContext first and then renders, since the
 * contexts are questioned inside that callback. Describe turns a context into a line of text by
 * asking it for one COM interface after another, and the tests compare these lines or count them.
 * The last test uses a view with a scripted GetViewInfo to see when values are asked for and when
 * they are kept.
 */
#include "annotations/emblems/DUxEmblemNode.h"
#include "annotations/sheet/DLxViewNode.h"
#include "annotations/sheet/SheetInterfaces.h"
#include "app/drawing/SampleDrawings.h"
#include "app/drawing/SheetView.h"
#include "tests/annotations/SheetFixture.h"

#include <map>

namespace {

using LogicalContextTest = SheetTest;

template <class Interface>
Interface* As(GRxLogicalContext& context) {
  // Starts as a pointer that is not null, so an object that refuses the interface but forgets to
  // clear the answer is caught by the check below.
  void* answer = &context;
  // A context may come without any interface. Describe then has just its name to tell.
  if (!context.GetInterface()) return nullptr;
  const HRESULT result = context.GetInterface()->QueryInterface(Interface::c_id, &answer);
  EXPECT_EQ(result, answer ? S_OK : E_NOINTERFACE);
  EXPECT_EQ(context.GetInterface()->QueryInterface(Interface::c_id, nullptr), E_POINTER);
  return static_cast<Interface*>(answer);
}

template <class Interface>
WString TextOf(Interface& object, HRESULT (Interface::*ask)(BSTR*)) {
  BSTR text = nullptr;
  EXPECT_EQ((object.*ask)(nullptr), E_POINTER);
  EXPECT_EQ((object.*ask)(&text), S_OK);
  // The caller owns the BSTR, so the text is copied before it is freed.
  const WString copy = text;
  SysFreeString(text);
  return copy;
}

// The class of the model object that the interface leads to; nothing when the context has another interface.
template <class Interface, class Model>
std::string InstanceIn(GRxLogicalContext& context) {
  RSeRef<Model> model;
  Interface* object = As<Interface>(context);
  if (!object) return {};
  // Keeps apart a call that is refused, " fails", and one that succeeds without handing over an
  // object, " empty".
  return object->GetInstance(&model) != S_OK ? " fails"
         : model.HasTarget()                 ? " " + ToUtf8(model->GetMeta()->Name())
                                             : " empty";
}

std::string Describe(GRxLogicalContext& context) {
  std::string text = ToUtf8(context.GetName());
  double scale = 0;
  // A refused scale means that the node is not inside a view with one, hence "on the sheet".
  if (auto* annotation = As<_IRxAnnotationInstanceLogicalContext>(context))
    text += annotation->GetViewScale(&scale) == S_OK ? " at " + ToUtf8(NumberText(scale)) : " on the sheet";
  // S_OK is 0, so the negation stands for success. A callout in a view of scale 2 becomes
  // "Annotation at 2 sheet::DetailCallout".
  if (auto* callout = As<_IRxDetailViewCalloutLogicalContext>(context); callout && !callout->GetParentScale(&scale))
    text += " at " + ToUtf8(NumberText(scale));
  return text + InstanceIn<_IRxSectionViewCutterLogicalContext, DLxAnnotationInstance>(context) +
         InstanceIn<_IRxDetailViewCalloutLogicalContext, DLxDetailViewCallout>(context) +
         InstanceIn<_IRxPartListLogicalContext, DLxAnnotationInstance>(context) +
         InstanceIn<_IRxBalloonSymbolLogicalContext, DUxEmblem>(context) +
         InstanceIn<_IRxHoleTagSymbolLogicalContext, DUxEmblem>(context) +
         InstanceIn<_IRxRevisionTagLogicalContext, DUxEmblem>(context) +
         InstanceIn<_IRxRevisionTableLogicalContext, DUxEmblem>(context) +
         InstanceIn<_IRxHoleTableLogicalContext, DUxEmblem>(context);
}

TEST_F(LogicalContextTest, AnExporterLearnsWhatEachNodeOfASheetIs) {
  DrawFlange(drawing);
  // Counting this one, two callouts are expected, told apart by the scale of the view they stand
  // in, 1 and 2.
  AddItem<sheet::DetailCallout>(Inside(*drawing.Items<sheet::DraftView>().back()), {});
  std::map<std::string, int> met;
  target.onContext = [&](GRxLogicalContext& context) { ++met[Describe(context)]; };
  LookAtSheet(graphics, drawing.Paper().Box(), 4.0 / 3);
  TGxSceneWalk(drawing.SceneRoot(), &graphics).Frame();

  // Names and counts are both compared, so a node that is announced twice fails just like one that
  // is missing.
  const std::map<std::string, int> expected{{"Annotation on the sheet", 1},
                                            {"Annotation at 1", 1},  // the hatched regions
                                            {"Annotation at 2", 1},
                                            {"Annotation at 1 sheet::DetailCallout", 1},
                                            {"Annotation at 2 sheet::DetailCallout", 1},
                                            {"Annotation sheet::Cutter", 1},
                                            {"Annotation sheet::PartsList", 1},
                                            {"Border on the sheet", 1},
                                            {"Title on the sheet", 1},
                                            {"DraftView on the sheet", 3},
                                            {"Hatch at 1", 2},
                                            {"Hatch at 2", 2},
                                            {"Sketch at 1", 2},
                                            {"Sketch at 2", 1},
                                            {"Sketch", 3},  // the filled ones
                                            {"Dimension", 24},
                                            {"Dimension sheet::Balloon", 3},
                                            {"Dimension sheet::HoleTag", 6},
                                            {"Dimension sheet::RevisionTag", 1},
                                            {"Dimension sheet::RevisionTable", 1},
                                            {"Dimension sheet::HoleTable", 1}};
  EXPECT_EQ(met, expected);
}

TEST_F(LogicalContextTest, WithoutItsEmblemOnlyABalloonOrAHoleTagStillAnswers) {
  std::string told;
  target.onContext = [&](GRxLogicalContext& context) { told += Describe(context) + ","; };
  drawing.Add<sheet::Balloon>({}), drawing.Add<sheet::HoleTag>({}), drawing.Add<sheet::RevisionTag>({});
  drawing.Add<sheet::RevisionTable>({}), drawing.Add<sheet::HoleTable>({});
  // Each node loses its emblem and is then drawn. They come in the order in which they were added,
  // so the first two answers belong to the balloon and the hole tag, which succeed with no object,
  // and the other three to the revision tag and the two tables.
  for (TGxSceneNode* node : drawing.Nodes())
    if (auto* emblem = RSe::Cast<DUxEmblemNode>(node)) emblem->SetEmblem({}), Render(*emblem);
  EXPECT_EQ(told, "Dimension empty,Dimension empty,Dimension fails,Dimension fails,Dimension fails,");
}

// A view whose values are distinct, so that a mix-up among the five getters shows, and which
// counts how often it is asked.
struct ModelView : DLxViewNode, HiddenLineView {
  using DLxViewNode::DLxViewNode;
  const WString& GetBrowserViewName() const override { return name; }
  bool GetViewInfo(double& a, double& b, double& c, double& d, double& scale) override {
    a = 1, b = 2, c = 3, d = 4, scale = 5;
    // The first call reports failure although the values are filled in, so a caller that ignores
    // the result is found out.
    return ++asked > 1;
  }
  WString name = u"Front";
  int asked = 0;
};

TEST_F(LogicalContextTest, AViewOfAModelTellsItsNameAndIsAskedUntilItKnowsItsValues) {
  using View = _IRxDrawingViewLogicalContext;
  const RSeRef<DLxViewInstance> instance = New<DLxViewInstance>();
  ModelView node(instance);
  std::vector<WString> uniqueNames;
  target.onContext = [&](GRxLogicalContext& context) {
    EXPECT_EQ(context.GetName(), u"Front");
    View& view = *As<View>(context);
    EXPECT_EQ(TextOf(view, &View::GetBrowserName), u"Front");
    uniqueNames.push_back(TextOf(view, &View::GetUniqueName));

    // Counting starts anew for each rendering, so the second context has to fail first as well and
    // cannot live on values kept by the first.
    node.asked = 0;
    double value = 0, number = 0;
    EXPECT_EQ(view.GetViewValue1(&value), E_FAIL);
    for (const auto ask : {&View::GetViewValue1, &View::GetViewValue2, &View::GetViewValue3, &View::GetViewValue4,
                           &View::GetViewValue5}) {
      // The first of these makes the second call to GetViewInfo, which succeeds. The other four
      // must use what was kept then.
      EXPECT_EQ((view.*ask)(&value), S_OK);
      EXPECT_EQ(value, ++number);
    }
    RSeRef<DLxViewInstance> answered;
    EXPECT_EQ(view.GetViewInstance(&answered), S_OK);
    EXPECT_EQ(answered, instance);
    // One failed and one successful question: a failure is not remembered, a success is.
    EXPECT_EQ(node.asked, 2);
  };
  // Drawn twice to see that the unique name belongs to the view and is not made up afresh for each
  // context.
  Render(node), Render(node);
  ASSERT_EQ(uniqueNames.size(), 2u);
  EXPECT_EQ(uniqueNames[0], uniqueNames[1]);
  EXPECT_TRUE(uniqueNames[0].starts_with(u"Front") && uniqueNames[0] != u"Front");

  std::string told;
  target.onContext = [&](GRxLogicalContext& context) {
    using Annotation = _IRxAnnotationInstanceLogicalContext;
    told += Describe(context) + " " + ToUtf8(TextOf(*As<Annotation>(context), &Annotation::GetText1)) +
            ToUtf8(TextOf(*As<Annotation>(context), &Annotation::GetText2)) + ",";
  };
  TGxSceneNode& sketch = *drawing.Add<sheet::Sketch>({}).Node();
  // The sketch moves from the sheet to the view of the model, so its scale of 5 can only come from
  // GetViewInfo, which by now answers at once.
  drawing.SheetNode().RemoveChild(&sketch);
  node.AddChild(&sketch);
  Render(sketch), Render(Bare<DLxViewNode>());
  EXPECT_EQ(told, "Sketch at 5 aaA,View on the sheet aaA,");
}

}  // namespace
