#include "tests/documents/Trial.h"

#include "app/model/Document.h"
#include "app/view/Picking.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CStringArray.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <optional>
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

}  // namespace

Verdict Try(std::span<const std::uint8_t> bytes) {
  std::optional<Document> document;
  try {
    document.emplace(bytes);
  } catch (const UTxException&) {
    return Verdict::Refused;
  }
  DrawAndPick(*document);
  Describe(*document);
  const Document again(document->Save());
  return Verdict::Loaded;
}
