#include "tests/documents/Trial.h"

#include "app/assembly/Workspace.h"
#include "app/view/Picking.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/modeler/MIxPartition.h"
#include "host/platform/CStringArray.h"
#include "host/platform/Files.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <cstring>
#include <optional>
#include <stdexcept>
#include <unordered_set>

namespace {

void DrawAndPick(Document& document) {
  GRxDisplay display({0, 0, 32, 24});
  GRxSoftwareTarget target(&display);
  TGxGraphicsContext view(&target);
  TGxSceneWalk walk(document.SceneRoot(), &view);
  view.GetCamera().SetPositionTargetUpVector({10, -16, 11}, {}, {0, 0, 1});
  view.GetCamera().Fit(walk.Bounds(), 4.0 / 3);
  walk.Frame();

  TGxSelectionContextBase pick(&view);
  AimAt(pick, {0.5, 0.5}, 8);
  walk.Select(&pick);

  document.SceneRoot()->NetBoundingBox(nullptr);  // goes down by itself, without the walk's guard against circles
}

// As a browser does in which everything is opened once: objects may show those above them.
void Dump(IDumpObj& object, std::unordered_set<const IDumpObj*>& opened) {
  std::list<WString> names;
  RSeDumpAttrs attributes;
  std::list<IDumpObj*> children;
  object.Dump_Name(names);
  object.Dump_Attributes(attributes);
  object.Dump_Children(IDumpObj::AllChildren, {}, children);
  for (IDumpObj* child : children) {
    const std::unique_ptr<IDumpObj> temporary(child && child->Dump_IsTemporary() ? child : nullptr);
    if (temporary || (child && opened.insert(child).second)) Dump(*child, opened);
  }
}

// Every object, whether the scene shows it or not.
void Describe(Document& document) {
  std::unordered_set<const IDumpObj*> opened;
  std::vector<RSeRef<TGxSceneNode>> nodes;
  for (const auto& segment : document.Database().Segments()) {
    segment->StartWalk();
    while (const RSePlacement* placement = segment->NextPlacement()) {
      if (opened.insert(placement->Object()).second) Dump(*placement->Object(), opened);
      if (auto* node = dynamic_cast<TGxSceneNode*>(placement->Object())) nodes.push_back(node);
    }
  }
  for (const RSeRef<TGxSceneNode>& node : nodes) {
    CStringArray lines;
    TGxXMLContext xml;
    node->AddToDump(lines);
    node->AddToXML(&xml);
  }
}

Verdict Use(Document& document) {
  DrawAndPick(document);
  Describe(document);
  const Document again(document.Save(), document.SceneDoc().GetDocumentType());
  document.SceneRoot()->RemoveAllChildren();
  return Verdict::Loaded;
}

Verdict TryPart(std::span<const std::uint8_t> bytes) {
  std::optional<Document> document;
  try {
    document.emplace(bytes);
  } catch (const UTxException&) {
    return Verdict::Refused;
  }
  return Use(*document);
}

Verdict TryAssembly(std::span<const std::uint8_t> bytes) {
  const WString name = u"tried.assembly";
  Workspace workspace(ComponentFolder());
  HostFile file;  // need not reach the disk
  const auto size = static_cast<std::uint32_t>(bytes.size());
  if (!file.Create(workspace.PathOf(name)) || file.Write(bytes.data(), size) != size || !file.Close())
    throw std::runtime_error("no room for the assembly");
  Document* document = workspace.Open(name);
  return document ? Use(*document) : Verdict::Refused;
}

}  // namespace

Verdict Try(std::span<const std::uint8_t> bytes) {
  constexpr std::u16string_view c_segment = u"AmGraphicsSegment";
  const bool isAssembly = memmem(bytes.data(), bytes.size(), c_segment.data(), c_segment.size() * sizeof(char16_t));
  return isAssembly ? TryAssembly(bytes) : TryPart(bytes);
}

const WString& ComponentFolder() {
  static const WString folder = [] {
    WString path;
    if (!GetTempPath(path)) throw std::runtime_error("no folder for the components");
    Workspace workspace(path);
    Document& box = workspace.New(u"box.part");
    Part(box).Add(mix::make_box(box.Partition(), {3, 2, 1}));
    workspace.NewAssembly(u"pair.assembly").Repeat(u"box.part", {}, {Repetition::Row(2, {0, 0, 2})});
    if (!workspace.SaveAll()) throw std::runtime_error("no room for the components");
    return path;
  }();
  return folder;
}
