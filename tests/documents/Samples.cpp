/*
 * Makes small documents in memory and hands them out as the bytes that they are stored as, for
 * tests that restore, draw or spoil them. There are two sources: one document for each class that
 * can be stored, with a single object of it placed where it fits, and recipes that use the
 * application's own features. A recipe fills a plain document, an assembly or a drawing, and its
 * Make builds the matching surroundings and stores the result. Seeds puts both together, with some
 * larger recipes and a cache, under names that tests select by.
 */
#include "tests/documents/Samples.h"

#include "app/annotations/Notebook.h"
#include "app/annotations/PartAnnotations.h"
#include "app/annotations/SampleAnnotations.h"
#include "app/assembly/Workspace.h"
#include "app/custom/ConstructionBodies.h"
#include "app/custom/OtherBodies.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/SampleDrawings.h"
#include "app/drawingviews/ModelView.h"
#include "app/glyphs/CatalogFeature.h"
#include "app/glyphs/Freedoms.h"
#include "app/glyphs/Interfaces.h"
#include "app/imported/Embedding.h"
#include "app/imported/ImportedItems.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Decal.h"
#include "app/model/Document.h"
#include "app/model/FeatureOutlinesNode.h"
#include "app/model/OutlinedPart.h"
#include "app/model/Part.h"
#include "app/model/Review.h"
#include "app/model/StaleAnnotations.h"
#include "app/pointcloud/PointCloud.h"
#include "app/sketch/SampleSketches.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "app/work/WorkLooks.h"
#include "bodydl/analysis/TGxAnalysisAttributes.h"
#include "bodydl/analysis/TGxCurvatureAnalysisStyle.h"
#include "bodydl/analysis/TGxDraftAnalysisStyle.h"
#include "bodydl/analysis/TGxZebraAnalysisStyle.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "framework/outlines/PMxFeatureOutline.h"
#include "host/framework/model/DrawingObjects.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/model/SketchObjects.h"
#include "host/graphics/images/GRxImage.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/platform/ImageFile.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListIndexedMesh.h"
#include "host/scene/lists/TGxDisplayListMesh.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"
#include "tests/documents/Surroundings.h"

#include <unistd.h>

#include <filesystem>

// The save fills the layout while it writes, so the records in it belong to exactly these bytes.
// The bytes are copied, and the sample can outlive its database.
Sample::Sample(RSeDatabase& database) {
  const RSeBytes saved = database.SaveUnchecked(layout);
  bytes.assign(saved.data(), saved.data() + saved.size());
}

Sample::Sample(Document& document) : Sample(document.Database()) {}

namespace {

// A node with a triangle and a line.
TGxDisplayList& AddDrawing(Document& document) {
  // The mesh is added before the line and so is item 0, which Show and Lists count on.
  auto* node = RSe::New<TGxSpatialDLNode>(document.Graphics());
  document.SceneRoot()->AddChild(node);
  const OlGePoint3d corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 1}};
  const std::uint32_t triangle[] = {0, 1, 2};
  TGxDisplayListBuilder::GenItemMesh(node->GetDisplayList(), corners, triangle, {});
  TGxDisplayListBuilder::GenItemLine(node->GetDisplayList(), corners[0], {1, 1, 1});
  return *node->GetDisplayList().GetTarget();
}

// Puts the object where its kind can be reached from the document. The tests run in order and the
// first that fits decides. An object that fits none is added nowhere.
void Show(RSeVMeta* object, Document& document) {
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  if (auto* node = dynamic_cast<TGxSceneNode*>(object)) {
    root.AddChild(node);
  } else if (auto* item = dynamic_cast<TGxDisplayListItem*>(object)) {
    AddDrawing(document).Add(item);
  } else if (auto* ofItems = dynamic_cast<TGxPrimitiveAttr*>(object)) {
    AddDrawing(document).PushAttribute(ofItems);
  } else if (auto* proxy = dynamic_cast<TGxDLModelProxy*>(object)) {
    // A proxy belongs to an item, so it goes to the triangle of a drawing made for it.
    AddDrawing(document).GetItem(0)->SetModelProxy(proxy);
  } else if (auto* ofNodes = dynamic_cast<TGxAttribute*>(object)) {
    // The drawing gives the attribute on the root something to act on.
    AddDrawing(document);
    root.SetAttributeStack(RSe::New<TGxAttributeStack>(&root));
    root.GetAttributeStack()->Push(ofNodes);
  } else if (auto* outline = dynamic_cast<PMxFeatureOutline*>(object)) {
    // An outline needs a component that holds it and a node below that component that shows it, so
    // both are made around it.
    auto* component = RSe::New<KWxComponentNode>(&root, RSe::New<RDxPart>(document.Model()), false);
    component->AddCompositeFeatureOutline(1, outline);
    component->AddChild(RSe::New<FeatureOutlinesNode>(component, component));
    root.AddChild(component);
  } else if (auto* identified = dynamic_cast<RSeIDed*>(object)) {
    document.Graphics()->AddRoot(identified);
  }
}

// --- Recipes

void Lists(Document& document) {
  // Has the same mesh in two lists, the second of which is moved up by 1. That list also has an
  // indexed mesh and lines made from the points of the mesh, and an attribute with one half
  // transparent pass.
  TGxDisplayList& list = AddDrawing(document);
  const RSeRef<TGxDisplayListMesh> mesh(list.GetItem(0));
  auto* inner = RSe::New<TGxDisplayList>(&list);
  list.Add(inner);
  // Refers to the mesh that the outer list already has instead of adding a copy.
  inner->AddRemoteItem(mesh);
  inner->SetTransform(OlGeMatrix3d::translation({0, 0, 1}));

  auto* indexed = RSe::New<TGxDisplayListIndexedMesh>(&list);
  indexed->SetCoordinateSet(RSe::New<TGxCoordinateSet>(&list, mesh->GetPoints()));
  indexed->SetCoordinateIndexSet(RSe::New<TGxCoordinateIndexSet>(&list, mesh->GetConnectivity().ToVector()));
  inner->Add(indexed);
  auto* lines = RSe::New<TGxDisplayListPolyLineSet>(&list);
  lines->AddPolyline(mesh->GetPoints());
  inner->Add(lines);

  const SmartPtr<TGxPrimAttrStack> pass = RSe::New<TGxPrimAttrStack>(&list);
  pass->Push(RSe::New<TGxColorMaterialPrimAttr>(&list, GRxColor(1, 0, 0, 0.5f), 1));
  auto* passes = RSe::New<TGxMultiPassPrimAttr>(&list, 1);
  passes->AddPass(pass);
  inner->PushAttribute(passes);
}

// A box, and what is done to its node.
template <class Change>
void Box(Document& document, Change change) {
  Part part(document);
  // The change comes before the save, so that whatever it does to the part or the body is there
  // when the triangles are made.
  change(part, part.Add(mix::make_box(document.Partition(), {3, 2, 1})));
  part.Save();  // gives it its triangles
}

// Shows the part a second time through an instance and cuts only that one, as the section sits on
// the group around it. The box is 2 deep and the instance is moved by 3, so the two do not touch.
void CutInstances(Document& document) {
  Box(document, [&](Part& part, PMxBodyNode&) {
    auto* group = RSe::New<TGxGroupNode>(document.Graphics());
    group->AddChild(RSe::New<TGxInstanceNode>(group, OlGeMatrix3d::translation({0, 3, 0}), &part.Node()));
    document.SceneRoot()->AddChild(group);
    const auto section = PushAttr<TGxSceneSliceCapAttr>(*group);
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    // The box is 3 long in this direction, so a plane at 1 goes through it.
    section->SetPlane(0, OlGePlane({1, 0, 0}, OlGeVector3d::kXAxis));
  });
}

void Meshes(Document& document) {
  // The number of the process is in the name, so that tests running side by side do not write and
  // remove each other's picture.
  const std::filesystem::path picture =
      std::filesystem::temp_directory_path() / ("mesh-sample-" + std::to_string(getpid()) + ".png");
  const std::uint8_t pixel[] = {200, 0, 0, 255};
  WriteImageFile(FromUtf8(picture.string()), 1, 1, pixel, 96);
  Scan sheet = ScanSheet(2, 2, 0.5, 2);
  // One colour for each triangle, so this has to wait until the sheet has its triangles.
  sheet.colors.assign(sheet.TriangleCount(), DeviationColor(0));
  const auto section = PushAttr<TGxSceneSliceCapAttr>(MeshFolder(document).Import(sheet, FromUtf8(picture.string())));
  section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
  section->SetPlane(0, OlGePlane({0.5, 0, 0}, OlGeVector3d::kXAxis));
  // Only after the import, which is given the path of the picture.
  std::filesystem::remove(picture);
}

// Bodies that come into a document in three other ways than as a plain body of the part.
void OtherBodies(Document& document) {
  const auto box = [&] { return mix::make_box(document.Partition(), {1, 1, 1}); };
  PlaceCustomBody(document, HandOver(document, box())).SetSelectable(true);
  ConstructionBodies(document).Add(box());
  BodySet(document, {}).Add(box());
  // Unlike Box, this recipe does not save the part itself, so it asks for the facets to be made
  // when the document is stored.
  Part(document).Node().ReFacetBeforeSaving();
}

void Analysed(Document& document) {
  Box(document, [&](Part&, PMxBodyNode& body) {
    const RSeRef<TGxAnalysisStyle> zebra = RSe::New<TGxZebraAnalysisStyle>(
        document.Graphics(), u"zebra", FWxStyle::FWxStyleEditFlag{}, TGxZebraAnalysisStyle::BarsX);
    PushAttr<TGxAnalysisStyleAttribute>(body, zebra, nullptr, TGxAnalysisSetup::Faces());
  });
}

// One cloud comes from a scan project and one from a file of points in the older form. Both are
// cropped twice, with a large region and a smaller one, so that both kinds of crop are stored.
void Scanned(Document& document) {
  for (PointCloud cloud : {PointCloud(document, ScanProject()),
                           PointCloud(document, ComponentFolder() + u"station1.pts", PointCloud::Older)}) {
    cloud.Crop(OlGeMatrix3d::scaling(10), PointCloud::Inside);
    cloud.Crop(OlGeMatrix3d::scaling(2), PointCloud::Outside);
  }
}

// Their pixels would be nearly all of its bytes.
void ShrinkPictures(Document& document) {
  // Gives every pixel the same value, so the small pictures are the same in each run.
  struct Grey : GRxImageFilter {
    void Apply(std::uint32_t* pixels, std::int32_t width, std::int32_t height) override {
      std::fill_n(pixels, width * height, 0xff808080);
    }
  } grey;
  // The segment keeps the place of the walk itself, so nothing inside this loop may start another
  // walk over it.
  document.Graphics()->StartWalk();
  while (const RSePlacement* placement = document.Graphics()->NextPlacement())
    if (auto* picture = RSe::Cast<TGxPersistentImage>(placement->Object())) {
      // The order counts: the blank image gets its size before it is filled, and it is declared
      // valid only when its 16 pixels are there.
      GRxImage* image = picture->GetNewBlankImage();
      image->SetSize(4, 4);
      image->Fill(grey);
      picture->SetValid(true);
    }
}

void Reviewed(Document& document) {
  MakeReview(document);
  // Comes last, because only pictures that are already in the segment are found.
  ShrinkPictures(document);
}

// The sign is drawn and shrunk before the decal refers to it. The part is saved at the end, when
// the body has its decal.
void Labelled(Document& document) {
  Part part(document);
  const RSeRef<TGxPersistentImage> sign = DrawSign(document.Graphics());
  ShrinkPictures(document);
  const MIxBODY box = mix::make_box(document.Partition(), {3, 2, 1});
  PushAttr<Decal>(part.Add(box), mix::get_all_faces(box)[2], sign,
                  Placed({1, 0, 0.5}, OlGeVector3d::kXAxis, OlGeVector3d::kZAxis, 1), true);
  part.Save();
}

// One style sits on the body and the other on the node of the part above it, so attributes of this
// kind are stored at both levels.
void Coloured(Document& document) {
  Box(document, [&](Part& part, PMxBodyNode& body) {
    const RSeRef<TGxAnalysisStyle> draft =
        RSe::New<TGxDraftAnalysisStyle>(document.Graphics(), u"draft", FWxStyle::FWxStyleEditFlag{}, nullptr);
    const RSeRef<TGxAnalysisStyle> curvature = RSe::New<TGxCurvatureAnalysisStyle>(document.Graphics(), u"curvature");
    PushAttr<TGxAnalysisStyleAttribute>(body, draft, nullptr, TGxAnalysisSetup::Faces());
    PushAttr<TGxAnalysisStyleAttribute>(part.Node(), curvature, nullptr, TGxAnalysisSetup::Faces());
  });
}

// Changes components from outside, by the path of instance numbers that leads to them. The path of
// pair and inPair means the first component inside the placed pair. It counts on the pair having
// an instance and on the box part having a body, since neither is checked.
void Overridden(Assembly& assembly, Document& document) {
  const std::uint32_t box = assembly.Place(u"box.part"), pair = assembly.Place(u"pair.assembly");
  // A row of one times a row of two gives two instances, of which the first is hidden below.
  const std::uint32_t pattern =
      assembly.Repeat(u"box.part", {}, {Repetition::Row(1, {4, 0, 0}), Repetition::Row(2, {0, 3, 0})});
  Workspace& workspace = *Workspace::Of(assembly.Model());
  const std::uint32_t inPair = workspace.OpenAssembly(u"pair.assembly")->Model().Instances().front()->Id();
  assembly.SetHidden({assembly.InstancesOf(pattern).front()}, true);
  assembly.SetColor({pair, inPair}, GRxColor(1, 0, 0, 1));
  SwitchOff(assembly, {pair, inPair}, WorkKind::WorkPlane, WorkRole::Ordinary);
  assembly.SetPosition({pair, inPair}, OlGeMatrix3d::translation({0, 0, 5}));
  // Only the number of its node is needed, to say which body of the placed box the new one stands
  // for.
  const PMxBodyNode& body = *FindChild<PMxBodyNode>(Part(*workspace.Open(u"box.part")).Node()).GetTarget();
  assembly.ReplaceBody({box}, body.GetNodeId(), mix::make_box(document.Partition(), {1, 1, 1}));
}

// Holds one component fixed and ties a loose one to its axis. The constraint is there before the
// freedoms are shown, so they are those of a component that is already held.
void Joined(Assembly& assembly, Document& document) {
  const std::uint32_t fixed = assembly.Place(u"box.part"), loose = assembly.PlaceLoose(u"box.part", {});
  Constrain(assembly, ConstraintModel::Coaxial, EndAt(assembly, fixed, {}), EndAt(assembly, loose, {}), 1);
  ShowFreedoms(assembly, loose);
  KeepInterfacesShown(assembly, fixed);
  assembly.Weld({mix::make_box(document.Partition(), {1, 1, 1})});
  assembly.AddSimulation({mix::make_box(document.Partition(), {2, 1, 1})}, GRxColor(1, 0, 0, 1));
  assembly.AddVirtual(u"Oil", {});
}

void WithInterfaces(Document& document) {
  Part part(document);
  // The inner call runs first, so the interface exists when the composite is given its address.
  AddCompositeInterface(part, {}, {&AddInterface(part, u"Bore", ConstraintModel::Insert, {})});
  PushAttr<PMxPartRoleAttr>(part.Node());
  CatalogFeature{{{0, 0}, {2, 0}, {0, 2}}, 1}.ShowOn(part, {});
}

// Builds a sheet in a plain document, and so has to make the directory and the sheet by hand.
// Inside answers the group that further items go into: the view into the paper, the rest into the
// view.
void OnASheet(Document& document) {
  using namespace sheet;
  DrawingDirectory::MakeIn(document.Database());
  TGxGroupNode& paper = Inside(AddItem<Sheet>(*document.SceneRoot().GetTarget(), {6, 4}));
  TGxGroupNode& view = Inside(AddItem<DraftView>(paper, {{1, 1, 0}, {{}, {2, 2, 0}}, u"A"}));
  const OlGeLoop corner{{0, 0}, {2, 0}, {0, 2}};
  // The sketch with the cutting line is added first, as an argument, because the cutter refers to
  // it.
  AddItem<Cutter>(
      view, {&AddItem<sheet::Sketch>(view, Curves().Add(Layer::Construction, Figure().Line({}, {2, 2, 0}))), u"B"});
  AddItem<RegionFill>(view, {corner});
  AddItem<RegionHatch>(view, {{corner}});
  AddItem<LinDim>(view, {.to = {2, 0, 0}, .place = {1, -1, 0}});
  AddItem<Balloon>(view, {{{}, {3, 2, 0}}, u"1"});
}

// Starts from a Drawing instead of a plain document, so Make takes its branch for drawings.
void Hatched(Drawing& drawing) {
  using namespace sheet;
  TGxGroupNode& view = Inside(drawing.Add<DraftView>({{10, 10, 0}, {{}, {2, 2, 0}}, u"A"}));
  AddItem<CrossHatch>(view, {{{{0, 0}, {2, 0}, {0, 2}}}});
  AddItem<DetailCallout>(view, {{}, 1, u"B", 1});
}

void Imported(Document& document) {
  using namespace imported;
  DrawingDirectory::MakeIn(document.Database());
  TGxGroupNode& paper = sheet::Inside(AddItem<sheet::Sheet>(*document.SceneRoot().GetTarget(), {6, 4}));
  // The same line and text serve four of the items below, so they differ only in their kind.
  const Linework line{{{{1, 1, 0}, {2, 2, 0}}}, {{u"A"}}};
  AddItem<OrlaEntity>(paper, {u"1F", line});
  AddItem<Underlay>(paper, {line});
  AddItem<imported::Sketch3d>(paper, {line});
  AddItem<imported::Weld>(paper, {{1, 3, 0}, {1.5, 3, 0}});
  AddItem<Captured>(paper, line);
  BarChart chart({0.5});
  // The chart lives no longer than this function. The embedded object is disconnected from it
  // before that, and the document is stored without it.
  Disconnect(Embed(paper, chart, {{3, 1, 0}, {3.5, 1.5, 0}}));
}

// A section and a broken raster view, whose model is closed afterwards.
void Projected(Document& document) {
  using namespace sheet;
  DrawingDirectory::MakeIn(document.Database());
  TGxGroupNode& paper = Inside(AddItem<Sheet>(*document.SceneRoot().GetTarget(), {6, 4}));
  // The block and its entry as a viewed model are local, so both are gone when Make stores the
  // document. They have to be there while the views are added, which ask for the model by its
  // name.
  Document block;
  Part(block).Add(mix::make_box(block.Partition(), {2, 1, 1}));
  const ViewedModel model(u"block", block);
  AddItem<ModelView>(paper, {.model = u"block", .focus = {0, 0.5, 0}, .label = u"A", .isSection = true});
  // The break takes the stretch from 0.5 to 1.5 out of a box that is 2 long.
  AddItem<ModelView>(paper, {.model = u"block", .isRaster = true, .breakFrom = 0.5, .breakTo = 1.5});
}

// A shaded view with its picture, a line of its own and both kinds of bodies.
void ViewOfAModel(Document& document) {
  auto* view = RSe::New<DLxHLRViewNode>(document.Graphics(), RSe::New<DLxViewInstance>(document.Model()));
  document.SceneRoot()->AddChild(view);
  TGxDisplayListBuilder::GenItemLine(view->GetDisplayList(), {}, {1, 1, 0});
  for (const std::int32_t kind : {DLxViewEnums::ModelBody, DLxViewEnums::ReferenceBody})
    view->AddBody(RSe::New<DLxBodySurrogateRef>(document.Model()), {}, 1, kind, true, true, false);

  // Nothing names the hook again, so it acts by being alive, from here to the end of the function.
  // It says that no bodies are dead while the view is rebuilt.
  struct WithModel : DLxHLRViewNode::Extra {
    bool HasDeadBodies(DLxHLRViewNode*) override { return false; }
  } hook;
  view->SetViewFlag(DLxHLRViewNode::Shaded);
  view->Invalidate(true, TGxSceneNode::Rebuild);
  // The picture is set after the view was invalidated, so that it is the last thing done to it and
  // stays valid.
  view->GetCachedImage()->GetNewBlankImage()->SetSize(2, 2);
  view->GetCachedImage()->SetValid(true);
}

}  // namespace

// Leaves out what cannot stand in a document as an object of its own: classes that are not
// persistent, not objects, roots or abstract. SampleOf constructs each of the others.
std::vector<RSeMetaType*> StoredClasses() {
  std::vector<RSeMetaType*> classes = RSeMetaType::All();
  std::erase_if(classes, [](const RSeMetaType* type) {
    return !type->IsPersistent() || !type->IsObject() || type->IsRoot() || type->Flags() & RSeMetaType::Abstract;
  });
  return classes;
}

// Expects a class from StoredClasses, as the result is taken for an RSeVMeta without a check.
Sample SampleOf(RSeMetaType& type) {
  Document document;
  Show(static_cast<RSeVMeta*>(type.Construct(document.Graphics())), document);
  return Sample(document);
}

// The first of assemble, draw and fill that is set decides, in this order. Fill is called without
// a check, so a recipe without the other two must have it.
Sample Recipe::Make() const {
  if (assemble) {
    // Opened on the folder with the components, so that an assembly can place them by file name.
    // The made assembly itself is not written there.
    Workspace workspace(ComponentFolder());
    Document& document = workspace.New(u"made.assembly");
    Assembly assembly = Assembly::In(document);
    assemble(assembly, document);
    // The document goes straight to Sample and not through the saving of the workspace, so this
    // step has to be taken here.
    assembly.PrepareForSaving();
    return Sample(document);
  }
  if (draw) {
    Drawing drawing;
    draw(drawing);
    return Sample(drawing.Database());
  }
  Document document;
  fill(document);
  return Sample(document);
}

// Puts a line, a constraint, a dimension, a text and a picture in one sketch. The second sketch is
// not shown by itself, only placed in the first as a block. A sketch in space follows.
static void Sketches(Document& document) {
  Sketch &sketch = *RSe::New<Sketch>(document.Model()), &block = *RSe::New<Sketch>(document.Model());
  const EntityRef a = sketch.Point({}), b = sketch.Point({2, 1, 0}, true);
  sketch.Constrain(SketchConstraint::Horizontal, {sketch.Line(a, b)});
  sketch.Dimension<RDxDistance2>({a, b}, {1, 2, 0});
  sketch.Text(u"A", {}, 0.3);
  sketch.Picture({{}, u"missing.png", {}, {}, 1, 1});
  block.Circle(block.Point({}), 1);
  sketch.Block(block, {});
  // Another Show than the one above: it takes a sketch and the node to show it under.
  Show(sketch, *document.SceneRoot().GetTarget());

  SpaceSketch& route = *RSe::New<SpaceSketch>(document.Model());
  route.Dimension({route.Point({}), route.Point({0, 0, 2})}, {1, 0, 1}, {0, -1, 0});
  Show(route, *document.SceneRoot().GetTarget());
}

static void Annotated(Document& document) {
  const RSeRef<RDxBody> body = Part(document).Add(mix::make_box(document.Partition(), {3, 2, 1})).GetBody();
  PartAnnotations annotations(document);
  // The composite is added while the arguments are made, so it exists before the position that is
  // given its address.
  annotations.Add({Annotation::Position, body, {}, {0}, {{}}, {4, 1, 0}, u"0.1|A"},
                  &annotations.Add({.kind = Annotation::Composite}));
  annotations.Add({Annotation::Weld, body, {}, {1}, {{}}, {4, 3, 0}, u"a3"});
  annotations.Add({.kind = Annotation::WindowText, .text = u"C45"});
  Notebook(document).Pin(u"Deburr", {});
  // Runs when all annotations are there, since it works on what is below the node at that moment.
  PopulateAnnotationsBelow(Part(document).Node());
}

static void LaidOut(Document& document) {
  Part part(document);
  PMxBodyNode& box = part.Add(mix::make_box(document.Partition(), {3, 2, 1}));
  WorkGeometry work(part.Node());
  work.AddPlane(u"Above", {box.GetBody(), mix::get_all_faces(box.GetModelerBody())[1]}, 1)->SetColor({1, 0, 0, 1});
  work.AddAxis(u"Upright", {}, OlGeVector3d::kZAxis).SetDashed(true);
  work.AddPoint(u"Corner", {3, 2, 1});
  // A copy of the list, which stays as it is while its members are deleted.
  const std::vector<WorkFeature*> members = work.AddSystem(u"System", {}).Members();
  // Deletes all but the last: of seven members, those from 0 to 5. Adding 1 to the index instead
  // of taking 1 from the size also keeps an empty list from wrapping round.
  for (std::size_t i = 0; i + 1 < members.size(); ++i) work.Delete(*members[i]);  // one tells as much as seven
  work.ShowCentreOfGravity(true);
  SwitchOff(*document.SceneRoot().GetTarget(), WorkKind::WorkPlane, WorkRole::OfOrigin);
}

// Built at the first call and kept. A recipe has its fill first, then assemble, then draw, so the
// empty places before a function decide what Make builds for it. The names appear in failure
// messages and in the keys of Seeds.
const std::vector<Recipe>& Recipes() {
  static const std::vector<Recipe> recipes = {
      {"Lists", Lists},
      {"ViewOfAModel", ViewOfAModel},
      {"CutInstances", CutInstances},
      {"Meshes", Meshes},
      {"OtherBodies", OtherBodies},
      {"Analysed", Analysed},
      {"Outlines", [](Document& document) { MakeOutlinedPart(document); }},
      {"Sketches", Sketches},
      {"LaidOut", LaidOut},
      {"Annotated", Annotated},
      {"Review", Reviewed},
      {"Labelled", Labelled},
      {"Coloured", Coloured},
      {"Scanned", Scanned},
      {"Overridden", nullptr, Overridden},
      {"Joined", nullptr, Joined},
      {"WithInterfaces", WithInterfaces},
      {"OnASheet", OnASheet},
      {"Imported", Imported},
      {"Projected", Projected},
      {"Hatched", nullptr, nullptr, Hatched},
  };
  return recipes;
}

// Keys are the plain class name, the recipe's name after the word recipe, or cache. Tests pick by
// that beginning, so a new recipe needs it too.
std::map<WString, Sample> Seeds() {
  // Kept out of Recipes, because tests that repeat each of those once for every request of memory
  // would take far longer with these.
  const Recipe large[] = {
      {"AllAnnotations",
       [](Document& document) {
         // Has a name so that it lives until the annotations are populated.
         const AnnotatedFlange flange(document);
         PopulateAnnotationsBelow(Part(document).Node());
       }},
      {"AllCurves", [](Document& document) { Show(BracketSketch(document).sketch, Part(document).Node()); }},
      {"Route", [](Document& document) { Show(PipeRoute(document).sketch, Part(document).Node()); }},
      {"AllSymbols", nullptr, nullptr, DrawAllSymbols},
      {"Workshop", nullptr, nullptr, DrawFlange},
  };
  std::map<WString, Sample> seeds;
  for (RSeMetaType* type : StoredClasses()) seeds[type->Name()] = SampleOf(*type);
  for (const Recipe& recipe : Recipes()) seeds[u"recipe " + FromUtf8(recipe.name)] = recipe.Make();
  for (const Recipe& recipe : large) seeds[u"recipe " + FromUtf8(recipe.name)] = recipe.Make();
  // Only the bytes are set. The layout of this sample stays empty, so no place in the bytes can be
  // traced to a class.
  seeds[u"cache"].bytes = CachedSample::Get().cache;
  return seeds;
}
