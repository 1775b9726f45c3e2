/*
 * Makes the files that documents on trial refer to, and the cached assembly that trials of caches
 * start from. The component folder comes first: the scan project and the cached sample are both
 * written into it. All three results are static locals, so the first call does the work and later
 * ones share what it made; if that first call throws, the next one tries again. WriteQuickly keeps
 * nothing and replaces a file at each call.
 */
#include "tests/documents/Surroundings.h"

#include "app/cached/CachedWorkspace.h"
#include "app/mesh/MeshFolder.h"
#include "app/mesh/Scanner.h"
#include "app/model/Review.h"
#include "app/pointcloud/PointCloud.h"
#include "app/pointcloud/ScannedHall.h"
#include "app/sketch/SketchNodes.h"
#include "app/work/WorkGeometry.h"
#include "app/work/WorkLooks.h"
#include "framework/core/Children.h"
#include "framework/nodes/KWxClientFeatureNode.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/platform/Files.h"

#include <stdexcept>

const WString& ComponentFolder() {
  static const WString folder = [] {
    WString path;
    if (!GetTempPath(path)) throw std::runtime_error("no folder for the components");
    Workspace workspace(path);
    // The box is made before the assembly, which repeats it by name.
    Document& box = workspace.New(u"box.part");
    Part(box).Add(mix::make_box(box.Partition(), {3, 2, 1}));
    workspace.NewAssembly(u"pair.assembly").Repeat(u"box.part", {}, {Repetition::Row(2, {0, 0, 2})});
    if (!workspace.SaveAll()) throw std::runtime_error("no room for the components");
    return path;
  }();
  return folder;
}

const WString& ScanProject() {
  static const WString project = [] {
    // Within the initializer, so the folder joins the search folders once, however often the
    // project is asked for.
    PointCloudFile::SearchFolders().push_back(ComponentFolder());
    return ScannedHall::WriteProject(ComponentFolder(), 300);
  }();
  return project;
}

// With a sketch block, work geometry, a mesh and a client's body.
static void MakeMarkedPart(Document& document) {
  Part part(document);
  // The block gets its line before the sketch takes it in, and only the outer sketch is shown.
  Sketch &sketch = *RSe::New<Sketch>(document.Model()), &block = *RSe::New<Sketch>(document.Model());
  block.Line(block.Point({}), block.Point({1, 1, 0}));
  sketch.Block(block, {});
  Show(sketch, part.Node());

  WorkGeometry work(part.Node());
  work.AddPlane(u"Seat", OlGeMatrix3d::translation({0, 0, 1}));
  work.AddAxis(u"Feed", {}, OlGeVector3d::kXAxis);
  work.AddPoint(u"Datum", {1, 1, 1});
  MeshFolder(document).Import(ScanSheet(2, 2, 0.5, 2));

  auto* tip = RSe::New<RDxBody>(document.Model());
  tip->SetBody(mix::make_box(document.Partition(), {1, 1, 2}));
  part.Node().AddChild(KWxClientFeatureNode::BuildSceneNode(part.Node().GetLogicalComponent(), &document.SceneDoc(),
                                                            RSe::New<ReviewBody>(document.Model(), tip), true));
}

static CachedSample MakeCachedSample() {
  CachedSample sample;
  CachedWorkspace workspace(ComponentFolder());
  MakeMarkedPart(workspace.New(u"marked.part"));
  Document& document = workspace.New(CachedSample::c_name);
  Assembly assembly = Assembly::In(document);
  assembly.Place(u"marked.part", OlGeMatrix3d::translation({-3, 0, 0}));
  sample.box = assembly.Place(u"box.part");
  sample.pair = assembly.Place(u"pair.assembly", OlGeMatrix3d::translation({0, -3, 0}));
  // One by three makes three instances, so the front one, hidden below, and the back one,
  // suppressed, are different.
  sample.pattern = assembly.Repeat(u"box.part", {}, {Repetition::Row(1, {4, 0, 0}), Repetition::Row(3, {0, 3, 0})});
  assembly.Weld({mix::make_box(document.Partition(), {1, 1, 1})});

  // Something inside the pair is named by a path: the pair's number in this assembly, then the
  // number of the instance in the pair's own document.
  const std::uint32_t inPair = workspace.OpenAssembly(u"pair.assembly")->Model().Instances().front()->Id();
  const PMxBodyNode& body = *FindChild<PMxBodyNode>(Part(*workspace.Open(u"box.part")).Node()).GetTarget();
  assembly.SetHidden({assembly.InstancesOf(sample.pattern).front()}, true);
  assembly.SetSuppressed(assembly.InstancesOf(sample.pattern).back(), true);
  assembly.SetColor({sample.pair, inPair}, GRxColor(1, 0, 0, 1));
  assembly.SetPosition({sample.pair, inPair}, OlGeMatrix3d::translation({0, 0, 5}));
  assembly.ReplaceBody({sample.box}, body.GetNodeId(), mix::make_box(document.Partition(), {1, 1, 1}));
  SwitchOff(assembly, {sample.pair, inPair}, WorkKind::WorkPlane, WorkRole::Ordinary);

  CGx::CacheFile cache;
  // The order counts: the part is saved before the assembly that places it, and only then are the
  // assembly's bytes and its cache read back.
  if (!workspace.Save(u"marked.part") || !workspace.Save(CachedSample::c_name) ||
      !ReadWholeFile(workspace.PathOf(CachedSample::c_name), sample.assembly) ||
      !cache.Load(workspace.CachePathOf(CachedSample::c_name)))
    throw std::runtime_error("no room for the cached assembly");
  // Zero marks a missing stamp, which Forge in Trial.cpp fills in from the file at hand.
  for (CGx::CacheFile::Document& shown : cache.documents) shown.stamp = 0;
  sample.cache = cache.ToBytes();
  return sample;
}

const CachedSample& CachedSample::Get() {
  static const CachedSample sample = MakeCachedSample();
  return sample;
}

void WriteQuickly(const WString& path, std::span<const std::uint8_t> bytes) {
  // The answer is ignored, as there may be no former file. A failed creation, a short write or a
  // failed close throws instead.
  DeleteFile(path);
  HostFile file;
  const auto size = static_cast<std::uint32_t>(bytes.size());
  if (!file.CreateNew(path) || file.Write(bytes.data(), size) != size || !file.Close())
    throw std::runtime_error("no room for " + ToUtf8(path));
}
