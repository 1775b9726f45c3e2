// Whatever becomes of the things that a part or a sub-assembly shows by itself, the cached scene shows what the live
// one does: when the edit meets leaves that show live nodes, and when it meets those of a cache.

#include "app/cached/CachedPreview.h"
#include "app/custom/OtherBodies.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Review.h"
#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/Redraws.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "app/work/WorkLooks.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Children.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/framework/styles/FWxRenderingStyle.h"
#include "host/platform/CWnd.h"
#include "host/pointcloud/cells/OlPointFile.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxCustomGraphicsNodes.h"
#include "sketchnodes/sketch/SCxRigidSetInstanceNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchAttributes.h"
#include "tests/cachedgraphics/OracleFixture.h"

#include <optional>

namespace {

// Runs the same edits in live and cached sessions and compares the pictures that their windows
// draw. An edit is a function that takes an Edited, which names one component in one workspace and
// looks its nodes up anew at each call, so one edit serves several sessions, even one that was
// opened again. The stories are lists of such edits, each building on the one before, and
// ContentTest runs them step by step. The other tests save and open a BlockRig themselves, to
// check what a cache must hold, what it must leave out and what still comes from the models.
constexpr const char16_t *c_part = u"block.part", *c_unit = u"unit.assembly";

// The part stands in the rig, and again in a sub-assembly that is turned.
struct BlockRig : ScratchFolder {
  // The workspace is closed when this ends, so the sessions of a test start from files. An edit of
  // the part shows twice in the rig, directly and through the unit, and an edit of the unit shows
  // once.
  BlockRig() {
    CachedWorkspace workspace(path);
    Document& block = workspace.New(c_part);
    Part(block).Add(mix::make_box(block.Partition(), {6, 5, 3}));
    workspace.NewAssembly(c_unit).Place(c_part, At(1.3, 0.7));
    Assembly rig = workspace.NewAssembly(TestRig::c_name);
    rig.Place(c_part, At(-18, -3));
    rig.Place(c_unit, At(12, 4) * OlGeMatrix3d::rotation(0.5, OlGeVector3d::kZAxis));
    EXPECT_TRUE(workspace.SaveAll());
  }
};

// The component that is edited, in one session.
struct Edited {
  // Held by reference, so an Edited must not outlive the session that it was made for.
  Workspace& workspace;
  bool isPart;
  // Counts only if isPart is false.
  const char16_t* assembly = c_unit;

  Document& Doc() const { return *workspace.Open(isPart ? c_part : assembly); }
  KWxComponentNode& Node() const {
    if (isPart) return Part(Doc()).Node();
    return workspace.OpenAssembly(assembly)->Node();
  }
  template <class T>
  T& First() const {
    return FirstIn<T>(Node());
  }
  template <class T>
  static T& FirstIn(const TGxGroupNode& group) {
    // The child has to be there, so an edit that looks for a node must come after the one that
    // adds it.
    return *FindChild<T>(group).GetTarget();
  }

  // Built in the document's own partition and lifted by z. The block ends at z = 3, so Box({3, 3,
  // 3}, 5) floats 2 above it.
  MIxBODY Box(const OlGeVector3d& size, double z) const { return mix::make_box(Doc().Partition(), size, At(0, 0, z)); }
  FWxRenderingStyle* Style(const WString& name, const GRxColor& color) const {
    auto* style = RSe::New<FWxRenderingStyle>(Doc().Model(), name);
    style->SetRenderAttributes(GRxMaterial(color));
    return style;
  }

  PMxBodyNode& Body() const { return First<PMxBodyNode>(); }
  // A mesh lies three levels down: group, feature, body. The stories hide and fade at more than
  // one of these levels, hence a getter for each.
  TGxMeshGroupNode& Meshes() const { return First<TGxMeshGroupNode>(); }
  TGxMeshFeatureNode& MeshFeature() const { return FirstIn<TGxMeshFeatureNode>(Meshes()); }
  TGxMeshBodyNode& Mesh() const { return FirstIn<TGxMeshBodyNode>(MeshFeature()); }
  KWxClientFeatureNode& Client() const { return First<KWxClientFeatureNode>(); }
  TGxCustomGraphicsNode& Custom() const { return FirstIn<TGxCustomGraphicsNode>(Client()); }
  WorkFeature& Work(const WString& name) const { return *WorkGeometry(Node()).Find(name); }
  // The sketch behind the first sketch node. In the stories of blocks this is the outermost one,
  // and the definitions of its blocks are reached through its entities.
  Sketch& Layout() const { return *RSe::Cast<Sketch>(First<SCxSketchNode>().GetSketch().GetTarget()); }

  // A circle about the origin of the plane. The sketch belongs to the model, but nothing shows it
  // until it is given to Show or Block.
  Sketch& Ring(double radius, const OlGeMatrix3d& plane = {}) const {
    Sketch& sketch = *RSe::New<Sketch>(Doc().Model(), plane);
    sketch.Circle(sketch.Point({}), radius);
    return sketch;
  }
};
using In = const Edited&;

void Hide(TGxSceneNode& node) { node.AttachAttribute(RSe::New<KWxUserVisibilityAttr>(&node, 4, false)); }
// Takes off the attribute that Hide put on and does not add one that says visible, so the node
// ends as it was before.
void Unhide(TGxSceneNode& node) { node.DetachAttribute(FindAttr<KWxUserVisibilityAttr>(node)); }

// Replaces an earlier fading, so two of them do not add up. An opacity of 1 leaves no attribute at
// all: Fade to 0.3 and then to 1 ends with a plain node.
void Fade(TGxSceneNode& node, float opacity) {
  node.DetachAttribute(FindAttr<KWxBodyTransparencyAttr>(node));
  if (opacity < 1) node.AttachAttribute(RSe::New<KWxBodyTransparencyAttr>(&node, 0, opacity));
}

// Colours an occurrence in the named assembly, so the part's own document stays as it was. If the
// assembly cannot be opened, value() throws.
void PaintFirst(Workspace& workspace, const WString& name, const GRxColor& color) {
  Assembly assembly = workspace.OpenAssembly(name).value();
  assembly.SetColor({assembly.Model().Instances().front()->Id()}, color);
}
// Paints in the rig, whichever component the story edits.
void PaintOne(In e, const GRxColor& color) { PaintFirst(e.workspace, TestRig::c_name, color); }

void BecomeSheet(In e, bool isOpaque, bool isShrinkWrap) {
  e.Body().SetType(FBx::Surface);
  e.Body().SetUse(FBx::Construction);
  e.Body().SetShrinkWrapFlag(isShrinkWrap);
  e.Body().SetOpaque(isOpaque);
  // Comes after the four settings, so that the rebuild meets them all. The story calls this again
  // and again on the same body, which is why both flags are set either way.
  e.Body().Invalidate(false, TGxSceneNode::Rebuild);
}

void AddMesh(In e) { MeshFolder(e.Doc()).Import(ScanSheet(11, 9, 5, 4)); }

// A client feature wraps the body, and the node built for it hangs under the component's node.
// Later steps reach the body through the feature, and the graphics through the node.
void AddClientGraphics(In e) {
  auto* body = RSe::New<RDxBody>(e.Doc().Model());
  body->SetBody(e.Box({3, 3, 3}, 5));
  e.Node().AddChild(KWxClientFeatureNode::BuildSceneNode(e.Node().GetLogicalComponent(), &e.Doc().SceneDoc(),
                                                         RSe::New<ReviewBody>(e.Doc().Model(), body), true));
}

void AddSketchWithBlock(In e) {
  Sketch& layout = e.Ring(6, At(0, 0, 4.1));
  layout.Block(e.Ring(3), At(-5, -6));
  Show(layout, e.Node());
}

void AddPointCloud(In e) {
  OlPointFile scan;
  // A grid of 10 by 10 points, 1 apart. The remainder gives the column and the whole division the
  // row, so i = 37 lies at 7 - 4.1 = 2.9 and 3 - 4.2 = -1.2.
  for (int i = 0; i < 100; ++i) scan.points.push_back({i % 10 - 4.1f, i / 10 - 4.2f, 5.3f, 0xff208040});
  const WString file = e.workspace.PathOf(u"scan.pts");
  ASSERT_TRUE(scan.Save(file));
  PointCloud(e.Doc(), file);
}

// The steps are plain function pointers, so they carry nothing from one session to the next and
// find what they need through their argument.
struct Story {
  const char* name;
  std::vector<void (*)(In)> steps;  // each changes the picture
  bool isPart = true;

  // GoogleTest finds this by its name and prints the story's name where it would otherwise print
  // bytes.
  friend void PrintTo(const Story& story, std::ostream* out) { *out << story.name; }
};

// Has to be defined before c_stories, which copies it when it is initialized. The same holds for
// the lists below.
const std::vector<void (*)(In)> c_ofClientGraphics = {
    AddClientGraphics,
    [](In e) {
      // Swaps the body in the feature and leaves the node alone, so the graphics have to follow
      // the feature.
      RSe::Cast<ReviewBody>(e.Client().GetClientFeature().GetTarget())->SetBody(e.Box({2, 7, 2}, 6));
    },
    [](In e) { Hide(e.Custom()); },
    [](In e) { Unhide(e.Custom()); },
    [](In e) { Hide(e.Client()); },
    [](In e) { Unhide(e.Client()); },
    [](In e) { e.Client().Destroy(true); }};

const std::vector<void (*)(In)> c_ofBlocks = {
    AddSketchWithBlock,
    [](In e) { e.Layout().SetPlane(At(2, 1, 7) * OlGeMatrix3d::rotation(0.4, OlGeVector3d::kXAxis)); },
    [](In e) { e.Layout().SetVisible(false); },
    [](In e) { e.Layout().SetVisible(true); },
    [](In e) { e.Layout().SetPlane({}); },
    [](In e) {
      // This definition holds a block itself, so the layout gets a block within a block. Its plane
      // is turned by 0.8 about x, which a later step takes back.
      Sketch& outer = e.Ring(2, At(0, 0, 4) * OlGeMatrix3d::rotation(0.8, OlGeVector3d::kXAxis));
      outer.Block(e.Ring(4), At(-3, -2));
      e.Layout().Block(outer, At(9, -6));
    },
    [](In e) { e.Layout().SetPlane(At(0, 0, 5.2)); },
    [](In e) {
      // Finds the outer sketch through the entity that was added last, so no step in between may
      // add another. Only the definition changes, and the block in the layout has to follow it.
      auto* outer = RSe::Cast<Sketch>(As<SketchBlock>(e.Layout().Entities().back())->definition.GetTarget());
      outer->SetPlane({});
    },
    [](In e) { e.First<SCxSketchNode>().Destroy(true); }};

// Switches ordinary work planes for the whole component, unlike SetVisible, which acts on one
// feature. The story tries both.
void SwitchPlanesOff(In e, bool off) { SwitchOff(e.Node(), WorkKind::WorkPlane, WorkRole::Ordinary, off); }

const std::vector<void (*)(In)> c_ofWork = {[](In e) { WorkGeometry(e.Node()).AddPlane(u"Lid", At(0, 0, 6)); },
                                            [](In e) { e.Work(u"Lid").SetColor(c_green); },
                                            [](In e) { e.Work(u"Lid").SetVisible(false); },
                                            [](In e) { e.Work(u"Lid").SetVisible(true); },
                                            [](In e) { SwitchPlanesOff(e, true); },
                                            [](In e) { SwitchPlanesOff(e, false); },
                                            [](In e) { WorkGeometry(e.Node()).Delete(e.Work(u"Lid")); },
                                            [](In e) {
                                              WorkGeometry work(e.Node());
                                              work.AddOrigin();
                                              // The lid has been deleted by now, so a feature of
                                              // the origin is made visible to give this step
                                              // something to show.
                                              work.Features(WorkRole::OfOrigin).front()->SetVisible(true);
                                            }};

const std::vector<void (*)(In)> c_ofSketches = {
    [](In e) {
      Show(e.Ring(6, At(0, 0, 4)), e.Node());
      Show(e.Ring(3, At(-5, -6, 5)), e.Node());
    },
    [](In e) {  // the first alone
      auto* off = RSe::New<KWxSketchNodeVisAttribute>(&e.Node(), false);
      // The attribute hangs on the component. Its path, from the component down to the sketch
      // node, says which sketch it concerns.
      off->PersistentPath().LocalPath().Push(&e.Node());
      off->PersistentPath().LocalPath().Push(&e.First<SCxSketchNode>());
      e.Node().AttachAttribute(off);
    },
    [](In e) { Show(e.Ring(4, At(5, -3, 6)), e.Node()); },
    [](In e) { e.Node().DetachAttribute(FindAttr<KWxSketchNodeVisAttribute>(e.Node())); }};

// The names become part of the test names, so they must be unique and hold only letters, digits
// and underscores. Lists that end in false run on the sub-assembly in place of the part.
const Story c_stories[] = {
    {"Bodies",
     {[](In e) { e.Body().SetColor(e.Style(u"Green", c_green)); },
      [](In e) { e.Body().SetColor(e.Style(u"Red", c_red)); }, [](In e) { e.Body().SetColor({}); },
      [](In e) { Fade(e.Body(), 0.3f); }, [](In e) { PaintOne(e, c_red); }, [](In e) { Fade(e.Body(), 1); },
      [](In e) { Fade(e.Node(), 0.3f); }, [](In e) { Fade(e.Node(), 1); },
      [](In e) {
        AddSeveralBodies(e.Doc(), {e.Box({2, 2, 1}, 4), e.Box({3, 1, 1}, 7)});
      },
      [](In e) { e.Body().Destroy(true); }}},
    {"Sheets",
     {[](In e) { BecomeSheet(e, false, false); }, [](In e) { BecomeSheet(e, true, false); },
      [](In e) { BecomeSheet(e, true, true); }, [](In e) { BecomeSheet(e, false, true); },
      [](In e) { PaintOne(e, c_red); }}},
    {"MeshColours",
     {AddMesh, [](In e) { e.MeshFeature().SetColor(e.Style(u"Green", c_green), false); },
      [](In e) { Part(e.Doc()).SetColor(c_red); }, [](In e) { e.MeshFeature().SetColor({}, true); },
      [](In e) { Fade(e.Meshes(), 0.3f); }, [](In e) { PaintOne(e, c_green); },
      [](In e) { Fade(e.Meshes(), 1), Fade(e.Mesh(), 0.6f); }, [](In e) { DeleteMeshes(e.Mesh()); }}},
    {"HiddenMeshes",
     {AddMesh, [](In e) { e.MeshFeature().SetVisible(false, nullptr); },
      [](In e) { e.MeshFeature().SetVisible(true, nullptr); }, [](In e) { e.Mesh().SetVisible(false, nullptr); },
      [](In e) { e.Mesh().SetVisible(true, nullptr); }, [](In e) { e.Meshes().SetVisible(false, nullptr); },
      [](In e) { e.Meshes().SetVisible(true, nullptr); }, [](In e) { DeleteMeshes(e.Meshes()); }}},
    {"ClientGraphics", c_ofClientGraphics},
    {"ClientGraphicsOfAssembly", c_ofClientGraphics, false},
    {"Blocks", c_ofBlocks},
    {"BlocksOfAssembly", c_ofBlocks, false},
    {"Sketches", c_ofSketches},
    {"SketchesOfAssembly", c_ofSketches, false},
    {"WorkGeometry", c_ofWork},
    {"WorkGeometryOfAssembly", c_ofWork, false},
    {"SketchInSpace",
     {[](In e) {
        SpaceSketch& sketch = *RSe::New<SpaceSketch>(e.Doc().Model());
        sketch.Line(sketch.Point({-3, -4, 1}), sketch.Point({7, 2, 9}));
        // The last step destroys the last child of the component, so no step in between may add
        // one.
        Show(sketch, e.Node());
      },
      [](In e) { PushAttr<KWxSketch3dNodeVisAttribute>(e.Node(), false); },
      [](In e) { e.Node().DetachAttribute(FindAttr<KWxSketch3dNodeVisAttribute>(e.Node())); },
      [](In e) { e.Node().GetChildren().back()->Destroy(true); }}},
};

class ContentTest : public testing::TestWithParam<Story> {};

// Three sessions take each step together. The live one says what is wanted, steady stays open from
// the first step to the last, and fresh is saved and opened again after each step, so that its
// next edit meets the leaves of a new cache.
TEST_P(ContentTest, LooksAsLiveInOneSessionAndWithANewCacheAfterEachEdit) {
  // Only fresh saves, so it has a folder to itself. The other two share files that stay as they
  // were written.
  const BlockRig neverSaved, saved;
  LiveSession live(neverSaved.path);
  CachedSession steady(neverSaved.path);
  std::optional<CachedSession> fresh(saved.path);
  const auto picture = [](RigView& window) { return Sight{window.Draw(), {}, {}}; };
  constexpr std::ptrdiff_t c_strayPixels = 12;

  Sight before = picture(live.window);
  // Drawn before the first step, so that the edits meet a scene that already exists.
  steady.window.Draw();
  fresh->window.Draw();
  for (std::size_t i = 0; i < GetParam().steps.size(); ++i) {
    SCOPED_TRACE(testing::Message() << "step " << i);
    for (Workspace* workspace :
         std::initializer_list<Workspace*>{&live.workspace, &steady.workspace, &fresh->workspace})
      GetParam().steps[i]({*workspace, GetParam().isPart});
    const Sight wanted = picture(live.window);
    // If a step changed nothing in the live picture, the comparisons below could pass without the
    // cached sessions having followed it.
    EXPECT_GT(wanted.PixelsOtherThan(before), c_strayPixels);
    EXPECT_LE(picture(steady.window).PixelsOtherThan(wanted), c_strayPixels);
    EXPECT_LE(picture(fresh->window).PixelsOtherThan(wanted), c_strayPixels);

    ASSERT_TRUE(fresh->workspace.SaveAll());
    // Ends the old session before the new one opens, so nothing is carried over except through the
    // files.
    fresh.emplace(saved.path);
    // A rig built from its models could look right as well and would say nothing of the cache.
    ASSERT_TRUE(fresh->rig->IsFromCache());
    EXPECT_LE(picture(fresh->window).PixelsOtherThan(wanted), c_strayPixels) << "opened again";
    before = wanted;
  }
}
INSTANTIATE_TEST_SUITE_P(Stories, ContentTest, testing::ValuesIn(c_stories),
                         [](const auto& row) { return row.param.name; });

// The component must be an assembly with something placed in it. The owner decides whether the
// colour lasts: the node itself for one that is saved, RSe::Unsaved for one that is not.
void Paint(In e, const RSe::Owner& owner) {
  const SmartPtr<PMxPartDrawAttr> red = RSe::New<PMxPartDrawAttr>(owner, e.Style(u"Red", c_red), nullptr);
  red->SetPriority(9);
  e.First<AMxComponentInstanceNode>().AttachAttribute(red);
}

// Nobody tells of what is attached to the nodes of an assembly themselves. The one around it is saved each time.
TEST(CachedSubAssemblies, LookAsTheyWereSaved) {
  using Switch = KWxSketchNodeVisAttribute;
  // Static and free of captures, so the lambdas in the table can use it and still turn into
  // function pointers.
  static constexpr auto c_switchOff = [](In e, const RSe::Owner& owner) {
    const SmartPtr<Switch> off = RSe::New<Switch>(owner, false);
    e.Node().AttachAttribute(off);
  };
  // Each row starts from the files that the row before has left. isSaved tells whether the
  // sub-assembly is saved along with the rig, and changesThePicture whether the files then look
  // different when they are opened.
  const struct {
    const char* name;
    void (*edit)(In);
    bool isSaved, changesThePicture;
  } c_edits[] = {
      {"sketches off, not saved", [](In e) { c_switchOff(e, &e.Node()); }, false, false},
      {"sketches off for a while", [](In e) { c_switchOff(e, RSe::Unsaved(&e.Node())); }, true, false},
      {"a colour for a while", [](In e) { Paint(e, RSe::Unsaved(&e.Node())); }, true, false},
      {"a colour", [](In e) { Paint(e, &e.Node()); }, true, true},
      {"sketches off", [](In e) { c_switchOff(e, &e.Node()); }, true, true},
      {"and on", [](In e) { e.Node().DetachAttribute(FindAttr<Switch>(e.Node())); }, true, true},
  };
  const BlockRig folder;
  const auto work = [&](const auto& edit, bool isSaved) {
    {
      CachedWorkspace author(folder.path);
      author.OpenAssembly(TestRig::c_name);
      edit(Edited{author, false});
      // The second branch saves the rig alone, so the edit of the unit is gone when the author
      // closes.
      EXPECT_TRUE(isSaved ? author.SaveAll() : author.Save(TestRig::c_name));
    }
    LiveSession live(folder.path);
    CachedSession cached(folder.path);
    EXPECT_TRUE(cached.rig->IsFromCache());
    return ExpectSame(cached.window, live.window);
  };
  // Puts a ring into the unit first, since there must be a sketch to switch off.
  Sight before = work([](In e) { Show(e.Ring(6, At(0, 0, 4)), e.Node()); }, true);
  for (const auto& [name, edit, isSaved, changesThePicture] : c_edits) {
    SCOPED_TRACE(name);
    const Sight after = work(edit, isSaved);
    // Compares two truths, so a picture that changes when it should not fails just as one that
    // stays the same when it should change.
    EXPECT_EQ(after.PixelsOtherThan(before) > 50, changesThePicture);
    before = after;
  }
}

TEST(CachedSubAssemblies, KeepNoColourThatAComponentHadForAWhileWhenTheyWereSaved) {
  const BlockRig folder;
  CachedSession cached(folder.path);
  const Sight before = cached.window.Look();
  const Edited unit{cached.workspace, false};
  Paint(unit, RSe::Unsaved(&unit.Node()));
  EXPECT_TRUE(cached.workspace.SaveAll());
  cached.window.Draw();
  auto& component = unit.First<AMxComponentInstanceNode>();
  // The save ran while the colour was on. If it had gone into the cache, it would still be seen
  // after this.
  component.DetachAttribute(FindAttr<PMxPartDrawAttr>(component));
  EXPECT_EQ(cached.window.Look().PixelsOtherThan(before), 0);
}

// The models show them again, since that lasts for a session.
TEST(CachedComponents, ShowAgainWhatWasHiddenWhereverItStandsWhenTheyWereSaved) {
  for (const bool isPart : {true, false}) {
    SCOPED_TRACE(isPart);
    const BlockRig folder;
    {
      CachedWorkspace author(folder.path);
      author.OpenAssembly(TestRig::c_name);
      const Edited component{author, isPart};
      WorkGeometry(component.Node()).AddPlane(u"Lid", At(0, 0, 6));
      // Hides the component's node in its own document, not one of its occurrences in the rig.
      KWxUserVisibilityAttr::ShowNode(component.Node(), false);
      EXPECT_TRUE(author.SaveAll());
    }
    LiveSession live(folder.path);
    CachedSession cached(folder.path);
    EXPECT_TRUE(cached.rig->IsFromCache());
    ExpectSame(cached.window, live.window);
  }
}

TEST(CachedPreviews, ShowSeeThroughBodiesSoInTheColourOfTheirComponent) {
  const BlockRig folder;
  {
    CachedWorkspace author(folder.path);
    Fade(Edited{author, true}.Body(), 0.3f);
    PaintFirst(author, c_unit, c_red);
    EXPECT_TRUE(author.SaveAll());
  }
  LiveSession live(folder.path);
  CachedSession cached(folder.path);
  // The live session really places the unit, while the cached one only previews it at the same
  // spot, so the two pictures can be compared.
  live.workspace.OpenAssembly(TestRig::c_name)->Place(c_unit, At(0, -12));
  const CachedPreview preview(*cached.rig, c_unit, At(0, -12));
  for (RigView* window : {&live.window, &cached.window})
    window->view.Context().SetRenderStyle(TGxRenderStyle::Edges, false);  // which previews draw opaque
  const Sight shown{cached.window.Draw(), {}, {}}, wanted{live.window.Draw(), {}, {}};
  EXPECT_LE(shown.PixelsOtherThan(wanted), 12);
}

// Saving with a cache hangs the definition of a block into the part.
TEST(CachedBlocks, ShareTheirDefinitionHoweverOftenTheyAreSaved) {
  const BlockRig folder;
  CachedWorkspace workspace(folder.path);
  const Edited part{workspace, true};
  Sketch &layout = part.Ring(6), &machine = part.Ring(3);
  const SCxSketchNode& shown = Show(layout, part.Node());
  for (int i = 0; i < 3; ++i) {
    // Each round adds one more block of the same sketch, so the second and third saves meet a
    // definition that an earlier one has left in the part.
    layout.Block(machine, At(i));
    ASSERT_TRUE(workspace.SaveAll());
  }
  std::vector<RSeRef<TGxSceneNode>> definitions;
  for (const SCxRigidSetInstanceNode* block : ChildrenOf<SCxRigidSetInstanceNode>(shown))
    definitions.push_back(block->InstancedNode());
  // Checks the number of blocks as well, as the vector to compare with has three entries.
  EXPECT_EQ(definitions, (std::vector(3, definitions.at(0))));
}

// A cache knows no windows, as no document does.
TEST(CachedClientGraphics, ShowInTheWindowsOfTheirLiveGroup) {
  for (const bool isOfBodies : {false, true}) {
    SCOPED_TRACE(isOfBodies ? "a group of bodies" : "a display list");
    const BlockRig folder;
    LiveSession live(folder.path);
    std::optional<CachedSession> cached(folder.path);
    // Runs a step in both sessions and answers the picture that they agree on. It looks at cached
    // by reference, so it still works after the session has been replaced.
    const auto edit = [&](const auto& step) {
      for (Workspace* workspace : std::initializer_list<Workspace*>{&live.workspace, &cached->workspace})
        step(Edited{*workspace, true});
      return ExpectSame(cached->window, live.window);
    };
    const auto showIn = [](In e, std::vector<CWnd*> frames) {
      Edited::FirstIn<TGxCustomGraphicsGroupDLNode>(e.Custom()).SetVisibleViews(std::move(frames));
    };
    const Sight without = ExpectSame(cached->window, live.window);
    const Sight with = edit([&](In e) {
      AddClientGraphics(e);
      auto& group = Edited::FirstIn<TGxCustomGraphicsGroupDLNode>(e.Custom());
      // AddClientGraphics has made a display list, which is all that the first round needs. For
      // the other, the list is emptied and a body node takes its place.
      if (!isOfBodies) return;
      group.ClearDisplayList();
      group.AddChild(RSe::New<TGxCustomBodyNode>(&group, e.Box({9, 2, 2}, 3), 4));
    });
    EXPECT_GT(with.PixelsOtherThan(without), 100);
    // Neither of the compared windows is this one, so a group that is limited to it vanishes from
    // both.
    const HWND other = AddWindow({0, 0, 9, 9});
    EXPECT_EQ(edit([&](In e) { showIn(e, {other}); }).PixelsOtherThan(without), 0);

    ASSERT_TRUE(cached->workspace.SaveAll());
    cached.emplace(folder.path);
    ASSERT_TRUE(cached->rig->IsFromCache());
    // Compared with the earlier picture and not with the live window, whose group is still limited
    // to the other one. The cache was saved under that limit and shows the group all the same.
    EXPECT_LE(cached->window.Look().PixelsOtherThan(with), 12) << "opened again";
    EXPECT_EQ(edit([&](In e) { showIn(e, {other}); }).PixelsOtherThan(without), 0);
    // An empty list of windows limits nothing, so the group is back in both.
    EXPECT_EQ(edit([&](In e) { showIn(e, {}); }).PixelsOtherThan(with), 0);
  }
}

// Drawn twice, glass would be too dense.
TEST(CachedClientGraphics, OfTheOpenAssemblyShowOnce) {
  const BlockRig folder;
  CachedSession cached(folder.path);
  RigView models(cached.rig->Root());
  // A second view of the same root stands in for a live session here, as its walk is set to show
  // the models.
  CachedAssembly::ShowModelsIn(models.view.Walk());
  const Sight without = ExpectSame(cached.window, models);
  const Edited rig{cached.workspace, false, TestRig::c_name};
  AddClientGraphics(rig);
  auto& group = Edited::FirstIn<TGxCustomGraphicsGroupDLNode>(rig.Custom());
  // With an alpha of 0.4, one layer covers 40 percent of what is behind it, but two would cover 1
  // - 0.6 * 0.6, or 64 percent, which the comparison would notice.
  group.GetDisplayList()->PushAttribute(
      RSe::New<TGxColorMaterialPrimAttr>(&group, GRxMaterial({0.1f, 0.2f, 0.9f, 0.4f}), 9));
  EXPECT_GT(ExpectSame(cached.window, models).PixelsOtherThan(without), 100);
}

// As through the zone that a robot may sweep.
TEST(CachedClientGraphics, LetClicksThroughWhereLiveOnesDo) {
  for (const bool isOfBodies : {false, true}) {
    std::vector<InstanceIds> picked[2];
    for (const bool isSelectable : {false, true}) {
      SCOPED_TRACE(testing::Message() << (isOfBodies ? "a body" : "a display list") << ", selectable " << isSelectable);
      const BlockRig folder;
      {
        CachedWorkspace author(folder.path);
        const Edited part{author, true};
        AddClientGraphics(part);
        auto& group = Edited::FirstIn<TGxCustomGraphicsGroupDLNode>(part.Custom());
        // Spans 20 by 12 above a block of 6 by 5, so it can stand between a click and the block.
        RSe::Cast<ReviewBody>(part.Client().GetClientFeature().GetTarget())->SetBody(part.Box({20, 12, 2}, 5));
        group.GetDisplayList()->PushAttribute(RSe::New<TGxSelectablePrimAttr>(&group, isSelectable, 1));
        // The body node carries the flag itself, since emptying the list also takes away the
        // attribute that was pushed onto it.
        if (isOfBodies) {
          auto* body = RSe::New<TGxCustomBodyNode>(&group, part.Box({20, 12, 2}, 5), 4);
          body->SetSelectable(isSelectable);
          group.ClearDisplayList();
          group.AddChild(body);
        }
        // Opens the rig so that it is saved together with the changed part.
        author.OpenAssembly(TestRig::c_name);
        ASSERT_TRUE(author.SaveAll());
      }
      LiveSession live(folder.path);
      CachedSession cached(folder.path);
      picked[isSelectable] = ExpectSame(cached.window, live.window).picked;
      for (RigView* window : {&cached.window, &live.window})
        window->view.Context().SetRenderStyle(TGxRenderStyle::Shaded, false);
      ExpectSame(cached.window, live.window);  // clients' bodies are shaded in line drawings too
      EXPECT_EQ(cached.workspace.FilesRead(), std::vector<WString>{TestRig::c_name});
    }
    // If the flag made no difference to the clicks, the rounds above would show nothing about it.
    EXPECT_NE(picked[false], picked[true]);
  }
}

// Points come in the background.
void ExpectSameCloud(CachedSession& cached, LiveSession& live, In ofCached, In ofLive) {
  // Each window is drawn until its cloud has settled, or the comparison might catch one of them
  // with points still to come.
  DrawSettled(cached.window.view, PointCloud::AllIn(ofCached.Doc()).at(0));
  DrawSettled(live.window.view, PointCloud::AllIn(ofLive.Doc()).at(0));
  ExpectSame(cached.window, live.window);
}

TEST(CachedPointClouds, AreShownAndHiddenByTheirLiveNodes) {
  for (const bool isPart : {true, false}) {
    SCOPED_TRACE(isPart ? "in the part" : "in the sub-assembly");
    const BlockRig folder;
    LiveSession live(folder.path);
    std::optional<CachedSession> cached(folder.path);
    const Sight without = ExpectSame(cached->window, live.window);
    // Both Edited are made anew at each call, because the cached session is replaced further down.
    const auto edit = [&](const auto& step) {
      const Edited ofCached{cached->workspace, isPart}, ofLive{live.workspace, isPart};
      step(ofCached);
      step(ofLive);
      ExpectSameCloud(*cached, live, ofCached, ofLive);
    };

    edit(AddPointCloud);
    EXPECT_GT(cached->window.Look().PixelsOtherThan(without), 100);
    for (const bool isVisible : {false, true})
      edit([&](In e) { KWxUserVisibilityAttr::ShowNode(PointCloud::AllIn(e.Doc()).at(0).Node(), isVisible); });

    // No cache holds points, so the document that has them is read, and it alone.
    ASSERT_TRUE(cached->workspace.SaveAll());
    cached.emplace(folder.path);
    // The drawing is what asks for the points, so the list of files is looked at only after it.
    cached->window.Draw();
    EXPECT_EQ(cached->workspace.FilesRead(), (std::vector<WString>{TestRig::c_name, isPart ? c_part : c_unit}));
    // Changes nothing and is run for the comparison that follows a step, now with the session that
    // was opened again.
    edit([](In) {});
  }
}

}  // namespace
