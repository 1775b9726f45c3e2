// A pipe joint: two flanges that were scanned, and a ring of bolts. Each component has a document of its own, which the
// assembly places as often as it likes.
//
//   assembly FOLDER joint.png flange.off   models it, draws it, and saves it into the folder
//   assembly FOLDER closer.png             opens it from there, and looks closer

// By which documents know the program's own classes. Yours needs another name, that nobody else has: else each program
// takes the other's objects for its own.
#define RSE_LIBRARY UTxGUID::FromName(u"Example")

#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/framework/model/PartObjects.h"
#include "host/framework/services/IFxMeshUtil.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/bodies/MIxMake.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/modeler/bodies/mix.h"
#include "host/modeler/meshes/QMFacets.h"
#include "host/modeler/meshes/QMTxBlendrixBody.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxComponentInstanceNode.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "modelnodes/mesh/MeshItems.h"
#include "modelnodes/mesh/TGxMeshBodyNode.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"
#include "modelnodes/mesh/TGxMeshGroupNode.h"
#include "modelnodes/part/PMxBodyNode.h"
#include "modelnodes/part/PMxPartNode.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <locale>
#include <map>
#include <memory>
#include <numbers>
#include <set>
#include <stdexcept>
#include <string>

// --- Documents -------------------------------------------------------------------------------------------------------

struct Document {
  explicit Document(const WString& name)
      : scene(&database, name.ends_with(u".part") ? IFxDocument::Part : IFxDocument::Assembly) {}
  TGxGroupNode* Root() const { return scene.SceneRoot().GetTarget(); }

  RSeDatabase database;
  FWxSceneDoc scene;                                 // what its nodes ask of their document
  RSeSegment *graphics = nullptr, *model = nullptr;  // of a new one
};

WString s_folder;
std::map<WString, Document> s_documents;

Document& New(const WString& name) {
  Document& document = s_documents.try_emplace(name, name).first->second;
  document.graphics = document.database.CreateSegment(u"Graphics");  // the first one holds the scene
  document.model = document.database.CreateSegment(u"Model");
  return document;
}

Document& Open(const WString& name) {
  const auto [entry, isFirst] = s_documents.try_emplace(name, name);
  Document& document = entry->second;
  if (!isFirst) {
    if (document.database.Segments().front()->IsLoading()) throw std::runtime_error(ToUtf8(name) + " contains itself");
    return document;
  }
  try {
    std::vector<std::uint8_t> bytes;
    if (!ReadWholeFile(s_folder + name, bytes)) throw std::runtime_error("cannot be read");
    document.database.Restore(bytes);
    return document;
  } catch (const std::exception& error) {
    s_documents.erase(entry);  // or an empty one would be saved
    throw std::runtime_error(ToUtf8(name) + ": " + error.what());
  }
}

// --- A part with bodies ----------------------------------------------------------------------------------------------

// Null for a node that shows no body of the model.
MIxBODY ModelerBodyOf(RSeRef<RDxBody> model) { return model.HasTarget() ? model->GetBody() : MIxBODY(); }

class BodyNodes : public PMxBodyNode::Extra {
 public:
  BodyNodes() : Extra(true) {}
  int filled = 0;

 private:
  // To be drawn, at first and after each Invalidate: the modeller's faces and edges, of which triangles are made.
  void PopulateBodyDL(PMxBodyNode* node) override {
    const MIxBODY body = ModelerBodyOf(node->GetBody());
    TGxBodyDisplayList& list = *node->GetBodyDL();
    list.SetBody(body);
    for (const MIxFACE& face : mix::get_all_faces(body)) list.AddFace(face, nullptr, 0, false);
    for (const MIxEDGE& edge : mix::get_all_edges(body)) list.AddEdge(edge, nullptr, 0, true);
    ++filled;
  }

  // To become finer after loading: finds the modeller's body again, for parts that are activated.
  void GetModelerBody(PMxBodyNode* node, RSeRef<RDxBody> body) override {
    node->SetStoredModelerBody(ModelerBodyOf(body));
  }
} s_bodyNodes;

RSeRef<FWxRenderingStyle> Paint(Document& document, const WString& name, const GRxColor& color) {
  auto* style = RSe::New<FWxRenderingStyle>(document.graphics, name);
  style->SetRenderAttributes(GRxMaterial(color));
  return style;
}

PMxPartNode* MakePart(Document& document, const GRxColor& color) {
  auto* part = RSe::New<PMxPartNode>(document.graphics, RSe::New<RDxPart>(document.model));
  document.graphics->AddRoot(part);
  FindAttr<PMxPartDrawAttr>(*part)->SetPartMaterial(Paint(document, u"Part", color));
  return part;
}

MIxExtrusion Hexagon(double height) {
  MIxExtrusion hexagon{.height = height};
  for (double angle = 0; angle < 6; ++angle)
    hexagon.outline.push_back(
        {13.8 * std::cos(angle * std::numbers::pi / 3), 13.8 * std::sin(angle * std::numbers::pi / 3)});
  return hexagon;
}

MIxExtrusion Bolt(double length) {
  MIxExtrusion bolt = Hexagon(10);
  bolt.stud = {{8, 0}, {8, length - 1.5}, {6.5, length}, {0, length}};
  return bolt;
}

void MakeBolt(Document& document) {
  PMxPartNode* part = MakePart(document, {0.75f, 0.77f, 0.8f, 1});
  auto* partition = RSe::New<MIxPartition>(document.model);
  MIxExtrusion nut = Hexagon(13);
  nut.holes = {{{0, 0}, 8}};
  for (const MIxBODY& made : {mix::make_extrusion(partition, Bolt(55)),
                              mix::make_extrusion(partition, nut, OlGeMatrix3d::translation({0, 0, 50}))}) {
    auto* body = RSe::New<RDxBody>(document.model);
    body->SetBody(made);
    part->AddChild(RSe::New<PMxBodyNode>(document.graphics, part, body, true, PMxBodyNode::None));
  }
}

// --- A part with a mesh ----------------------------------------------------------------------------------------------

// To be closed where it is cut: the node's triangles as the mesh toolkit takes them. They are taken anew when the node
// has got other points. It is enough to hold those: whoever changes them in place changes a copy then.
MIxBlendrixBody* ToolkitMeshOf(TGxSceneNode& node) {
  struct Taken {
    std::shared_ptr<const void> points;
    MIxBlendrixBody mesh{nullptr};
  };
  static std::map<RSeRef<TGxSceneNode>, Taken> s_taken;
  Taken& taken = s_taken[&node];
  const auto* mesh = IndexedMeshesOf(static_cast<TGxMeshBodyNode&>(node).GetDisplayList().GetTarget()).at(0);
  if (taken.points != mesh->GetCoordinateSet()->Owner()) {
    taken.points = mesh->GetCoordinateSet()->Owner();
    const std::vector<GRxPoint3f>& points = mesh->GetCoordinateSet()->Get();
    taken.mesh.InitializeScan({reinterpret_cast<const float*>(points.data()), points.size() * 3},
                              mesh->GetCoordinateIndexSet()->Get());
  }
  return &taken.mesh;
}

void ReadOff(const char* path, std::vector<GRxPoint3f>& points, std::vector<std::uint32_t>& triangles) {
  std::ifstream file(path);
  file.imbue(std::locale::classic());  // 0.5 is a half in every language
  std::string mark;
  std::size_t pointCount = 0, faceCount = 0, edgeCount = 0;
  file >> mark >> pointCount >> faceCount >> edgeCount;
  for (GRxPoint3f point; points.size() < pointCount && file >> point.x >> point.y >> point.z;) points.push_back(point);
  for (std::uint32_t corners, first, last, next; faceCount > 0 && file >> corners >> first >> last; --faceCount)
    for (; corners > 2 && file >> next; --corners, last = next) triangles.insert(triangles.end(), {first, last, next});
  if (mark != "OFF" || !file || triangles.empty()) throw std::runtime_error(std::string("cannot read ") + path);
}

void MakeFlange(Document& document, const char* path) {
  std::vector<GRxPoint3f> points;
  std::vector<std::uint32_t> triangles;
  ReadOff(path, points, triangles);

  PMxPartNode* part = MakePart(document, {0.35f, 0.5f, 0.65f, 1});
  RSeSegment *graphics = document.graphics, *model = document.model;
  auto* folder = RSe::New<TGxMeshGroupNode>(graphics, part->GetPart(), RSe::New<RDxMeshFolder>(model));
  part->AddChild(folder);
  auto* feature = RSe::New<TGxMeshFeatureNode>(graphics, folder, RSe::New<RDxMeshFeature>(model));
  folder->AddChild(feature);
  auto* body = RSe::New<TGxMeshBodyNode>(graphics, feature, RSe::New<RDxMeshBody>(model));

  auto* faces = RSe::New<TGxDisplayListIndexedMesh>(graphics, TGxDisplayListIndexedMesh::MeshBodyTriangles);
  faces->SetPoints(points);
  faces->SetIndices(triangles);
  faces->SetEnableSilhouettes(true);
  body->Add(faces, -1);

  // Its edges are where it bends by more than half a radian.
  QMM::MESH& mesh = *ToolkitMeshOf(*body)->GetMesh();
  const GRxColor black(0, 0, 0, 1);
  auto* edges = RSe::New<TGxDisplayListIndexedMesh>(graphics, TGxDisplayListIndexedMesh::Segments);
  edges->SetPoints(std::vector<GRxPoint3f>(mesh.points.begin(), mesh.points.end()));
  edges->SetIndices(QMM::Facets::Of(mesh).SharpSides(0.5));
  edges->SetColors({&black, 1});
  edges->SetColorBinding(TGxDisplayListIndexedMesh::PerFacet);
  body->Add(edges, -1);
}

// --- Assemblies ------------------------------------------------------------------------------------------------------

// The application's own model object: which document stands where. It is stored like those of the library.
class Component : public RDxComponentInstance {
  RSE_CLASS(Component)
 public:
  Component(std::uint32_t id, const WString& name, const OlGeMatrix3d& place)
      : RDxComponentInstance(place), m_id(id), m_name(name) {}
  explicit Component(const RSeStream* stream) : RDxComponentInstance(stream) {}

  std::uint32_t Id() const { return m_id; }  // within its assembly
  const WString& Name() const { return m_name; }

 private:
  std::uint32_t m_id = 0;
  WString m_name;
};

RSE_REGISTER_FIELDS(Component, RDxComponentInstance, RSeField(&Self::m_id), RSeField(&Self::m_name))

class InstanceNodes : public AMxComponentInstanceNode::Extra {
  // To show anything: opens the component's document. Called for new instances and for loaded ones; what it threw
  // would cost the whole assembly.
  void OnInitialize(AMxComponentInstanceNode* node) override {
    const auto* component = RSe::Cast<Component>(node->ComponentInstance().GetTarget());
    if (!component) return;
    node->SetId(component->Id());
    try {
      node->SetInstancedNode(Open(component->Name()).Root());
    } catch (const std::exception& error) {
      static std::set<std::string> s_told;  // a dozen bolts miss the same file
      if (s_told.insert(error.what()).second) std::fprintf(stderr, "left out: %s\n", error.what());
    }
  }

  // To be found by what is said of single occurrences, such as another place.
  std::uint32_t GetNodeId(const AMxComponentInstanceNode* node) const override { return node->GetId(); }
} s_instanceNodes;

AMxAssmNode* MakeAssembly(Document& document) {
  auto* assembly = RSe::New<AMxAssmNode>(document.graphics, RSe::New<RDxAssembly>(document.model));
  document.graphics->AddRoot(assembly);
  return assembly;
}

AMxComponentInstanceNode* Place(Document& document, const WString& name, const OlGeMatrix3d& place = {}) {
  const auto id = static_cast<std::uint32_t>(document.Root()->GetChildren().size() + 1);  // none is ever removed
  auto* component = RSe::New<Component>(document.model, id, name, place);
  auto* node = RSe::New<AMxComponentInstanceNode>(document.graphics, component, nullptr, place);
  node->Initialize(component);  // calls the hook
  document.Root()->AddChild(node);
  return node;
}

OlGeMatrix3d OnCircle(int hour, double radius) {
  return OlGeMatrix3d::rotation(hour * std::numbers::pi / 6, OlGeVector3d::kZAxis) *
         OlGeMatrix3d::translation({radius, 0, -30});
}

void MakeRing(Document& document) {
  MakeAssembly(document);
  for (int hour = 0; hour < 12; ++hour) {
    AMxComponentInstanceNode* bolt = Place(document, u"bolt.part", OnCircle(hour, 81));
    if (hour == 7) KWxUserVisibilityAttr::ShowNode(*bolt, false);
    if (hour != 8) continue;
    const auto look = PushAttr<PMxPartDrawAttr>(*bolt, Paint(document, u"Marked", {0.85f, 0.2f, 0.15f, 1}), nullptr);
    look->SetPriority(2);  // the part's own has 1
  }
}

void MakeJoint(Document& document) {
  AMxAssmNode* joint = MakeAssembly(document);
  Place(document, u"flange.part");
  Place(document, u"flange.part", OlGeMatrix3d::rotation(std::numbers::pi, OlGeVector3d::kXAxis));
  AMxComponentInstanceNode* ring = Place(document, u"ring.assembly");

  // Here, and nowhere else that the ring is placed, its second bolt stands aside.
  RDxPassiveOccPath occurrence;
  occurrence.PushBack(ring->GetId());
  PushAttr<AMxPositionOverrideAttribute>(
      *joint, joint, RSe::New<AmRxOccurrenceOverride>(document.model, occurrence),
      RSe::New<AmRxPositionOverride>(document.model, 2, OnCircle(1, 145), UTxGUID(), 0));

  // A quarter is cut away.
  const auto section = PushAttr<TGxSceneSliceCapAttr>(*joint);
  section->SetSlicingMode(TGxSceneSliceCapAttr::CutByBoth);
  section->SetPlane(0, {{}, OlGeVector3d::kYAxis});
  section->SetPlane(1, {{}, -OlGeVector3d::kXAxis});
}

// --- The program -----------------------------------------------------------------------------------------------------

int main(int count, char** arguments) try {
  if (count < 3 || count > 4) throw std::runtime_error("usage: assembly FOLDER PICTURE [MESH.off]");
  const bool isNew = count == 4;
  s_folder = FromUtf8(arguments[1]) + u"/";
  FWxMeshUtil::Get().model.meshBodyOf = &ToolkitMeshOf;
  if (isNew) {
    MakeBolt(New(u"bolt.part"));
    MakeFlange(New(u"flange.part"), arguments[3]);
    MakeRing(New(u"ring.assembly"));
    MakeJoint(New(u"joint.assembly"));
  }
  TGxGroupNode* joint = Open(u"joint.assembly").Root();

  GRxDisplay display({0, 0, 800, 520});
  GRxSoftwareTarget target(&display, GRxSoftwareTarget::Smooth);
  TGxGraphicsContext view(&target);
  view.SetDerivedDeviceTolerance(0.3);  // how far from round a circle may be, in pixels
  TGxVisualStyle style;
  style.UseContrastingColorForEdge(true);  // else edges have the colour of their part
  view.SetVisualStyle(&style);
  view.SetRenderStyle(TGxRenderStyle::Silhouettes, true);
  TGxSceneWalk walk(joint, &view);
  GRxWorldCamera& camera = view.GetCamera();
  camera.SetPositionTargetUpVector({3, -7, 5}, {}, OlGeVector3d::kZAxis);
  const BBox bounds = walk.Bounds();
  std::printf("%g wide\n", bounds.max.x - bounds.min.x);
  camera.Fit(bounds, 800.0 / 520);
  const auto draw = [&] {
    target.Clear(GRxBuffer::ColorAndDepth);
    walk.Frame();
    std::printf("%d bodies filled\n", std::exchange(s_bodyNodes.filled, 0));
  };

  if (isNew) {
    draw();
    // The bolts were too short. All of them are one body, which is filled anew; the nuts stay.
    std::vector<RSeRef<PMxBodyNode>> bodies;
    RSe::Cast<PMxPartNode>(Open(u"bolt.part").Root())->GetBodyNodes(bodies);
    mix::resize(bodies[0]->GetBody()->GetBody(), Bolt(62));
    bodies[0]->Invalidate(true, TGxSceneNode::Rebuild);
    draw();
    for (auto& [name, document] : s_documents)
      if (!ReplaceFile(s_folder + name, document.database.Save()))
        throw std::runtime_error("cannot write " + ToUtf8(name));
  } else {
    for (auto& [name, document] : s_documents)  // or their triangles stay those that were saved
      if (auto* part = RSe::Cast<PMxPartNode>(document.Root())) part->Activate();
    camera.Fit({{72, 0, -25}, {150, 75, 45}}, 800.0 / 520);
    draw();
  }
  if (!target.SaveImage(FromUtf8(arguments[2]))) throw std::runtime_error(std::string("cannot write ") + arguments[2]);
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
