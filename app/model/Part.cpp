/*
 * Keeps one part node below a document's scene root, and adds, colours, resizes and saves the
 * bodies under it. Holes and new sizes go to the modeller first and are then announced with the
 * faces they changed, to observers of the body before those of its part. A resize also leaves a
 * step with the transaction manager that swaps recipes and announces the result later. Nodes made
 * for rolling back are removed before another roll and before saving.
 */
#include "app/model/Part.h"

#include "app/model/Announce.h"
#include "app/model/Document.h"
#include "app/model/StaleAnnotations.h"
#include "bodydl/engine/PMxPartDrawAttr.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Children.h"
#include "host/framework/model/PartObjects.h"
#include "host/modeler/shapes/MIxRecipe.h"
#include "host/runtime/RSeTransactions.h"
#include "host/utility/FirstFailure.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <typeinfo>

// Cached scenes tell styles apart by their names.
static RSeRef<FWxRenderingStyle> MakeStyle(Document& document, const GRxMaterial& material) {
  const GRxColor& color = material.GetColor();
  const WString name =
      Format(u"Colour %g %g %g %g, gloss %g", color.red, color.green, color.blue, color.alpha, material.GetShininess());
  auto* style = RSe::New<FWxRenderingStyle>(document.Model(), name);
  style->SetRenderAttributes(material);
  return style;
}

GRxMaterial Metal(const GRxColor& color) {
  GRxMaterial metal(color);
  metal.SetColor({0.45f, 0.45f, 0.45f, 1}, GRxMaterial::Specular);
  metal.SetShininess(30);
  return metal;
}

// A part node that is already there is taken over as it is, colour included, so a Part can be made
// repeatedly for one document. Otherwise m_node has to be set before SetColor, which works on it.
Part::Part(Document& document)
    : m_document(document), m_node(FindChild<PMxPartNode>(*document.SceneRoot().GetTarget())) {
  if (m_node.HasTarget()) return;
  auto* part = RSe::New<RDxPart>(document.Model());
  document.SceneDoc().SetComponent(part);
  m_node = RSe::New<PMxPartNode>(document.Graphics(), part);
  document.SceneRoot()->AddChild(m_node);
  SetColor({0.56f, 0.66f, 0.77f, 1});
}

void Part::SetColor(const GRxColor& color) {
  FindAttr<PMxPartDrawAttr>(Node())->SetPartMaterial(MakeStyle(m_document, GRxMaterial(color)));
  Node().Invalidate(true, TGxSceneNode::Appearance);
}

PMxBodyNode& Part::Add(const MIxBODY& modelerBody) {
  auto* body = RSe::New<RDxBody>(m_document.Model());
  body->SetBody(modelerBody);
  auto* node = RSe::New<PMxBodyNode>(m_document.Graphics(), m_node, body, true, PMxBodyNode::None);
  // The node joins the part before the announcement, so that observers find the new body there.
  Node().AddChild(node);
  AnnounceChange(Node().GetLogicalComponent());
  return *node;
}

PMxBodyNode& Part::Add(const MIxBODY& modelerBody, const GRxMaterial& material) {
  PMxBodyNode& node = Add(modelerBody);
  node.SetColor(MakeStyle(m_document, material));
  return node;
}

void Part::SetHole(PMxBodyNode& box, double radius) { Announce(box, mix::set_hole(ModelerBodyOf(box), radius)); }

// The faces of bodies that undo has changed, each in one step or several, until that is told.
static std::map<RSeRef<PMxBodyNode>, mix::FaceChanges> s_untold;

template <class Shape>
bool Part::ResizeTo(PMxBodyNode& node, const Shape& shape) {
  // Read before the resize, which replaces the recipe in the body.
  MIxRecipe former = mix::get_recipe(ModelerBodyOf(node));
  const mix::FaceChanges faces = mix::resize(ModelerBodyOf(node), shape);
  if (faces.all.empty()) return false;  // the modeller refused
  // Serves both directions, since each call trades the body's recipe for the kept one. With A kept
  // and B in the body, the first call puts A back and keeps B, and the next does the reverse. The
  // recipe is read as an argument, so before the resize runs.
  const auto swap = [&node, other = std::move(former)]() mutable {
    const MIxBODY body = ModelerBodyOf(node);
    const mix::FaceChanges back = mix::resize(body, std::exchange(other, mix::get_recipe(body)));
    mix::FaceChanges& untold = s_untold[&node];
    // Several swaps may hit one node before it is told: the latest full list of faces replaces the
    // former, while the modified ones add up.
    untold.all = back.all;
    // Both lists have to be in order for this: {3, 5} and then {5, 8} give {3, 5, 8}. The old list
    // is moved out first, since the result is written into the same vector.
    std::ranges::set_union(std::exchange(untold.modified, {}), back.modified, std::back_inserter(untold.modified));
  };
  const auto tell = [&node] {
    // Taking the entry out before announcing makes a second call for the same node do nothing, so
    // several steps are told once.
    if (const auto untold = s_untold.extract(&node)) Announce(node, untold.mapped());
  };
  RSeTxnMgr::KeepValue(&node, swap, &typeid(MIxRecipe), tell);
  Announce(node, faces);
  return true;
}

bool Part::Resize(PMxBodyNode& node, const MIxExtrusion& shape) { return ResizeTo(node, shape); }
bool Part::Resize(PMxBodyNode& node, const MIxRevolution& shape) { return ResizeTo(node, shape); }

MIxBODY Part::ModelerBodyOf(PMxBodyNode& node) { return node.GetBody()->GetBody(); }

void Part::Announce(PMxBodyNode& node, const mix::FaceChanges& faces) {
  if (faces.all.empty()) return;
  const RSeRef<PMxPartNode> part = node.GetPartNode();  // observers may end the body, or its document
  BodyChangedEvent changed(node.GetBody(), faces);
  FirstFailure failure;
  failure.Catch([&] { RSeNotifier::NotifyOf(changed); });
  // Asked only now, because the observers of the body may have ended the part.
  if (part.HasTarget()) failure.Catch([&] { AnnounceChange(part->GetLogicalComponent()); });
  failure.Throw();
}

void Part::RollBack(const BodyDataMap& bodies) {
  RollForward();
  RSeRef<KWxComponentNode> rolled;
  // The scene is left unchanged unless the nodes for the given bodies could be made.
  if (Node().CreateRollBodyNodes(m_document.Graphics(), bodies, nullptr, rolled))
    Node().ApplyRollToScene(m_document.Graphics(), rolled, {}, {}, true);
}

void Part::RollForward() {
  Node().ClearRollFromScene();
  Node().DeleteRollBodyNodes(true);
}

std::int32_t Part::ShownTriangles() const {
  std::int32_t triangles = 0;
  for (PMxBodyNode* body : ChildrenOf<PMxBodyNode>(Node())) {
    const TGxBodyDLBuilder& builder = *body->GetBodyDL()->GetBuilder();
    // Each body has its own shown level, so the sum may mix fine and coarse ones.
    triangles += builder.NumberOfFacetsInLevel(builder.GetShownLevel());
  }
  return triangles;
}

RSeBytes Part::Save(RSeLayout* layout) {
  RollForward();
  PopulateAnnotationsBelow(Node());
  Node().ReFacetBeforeSaving();
  return m_document.Save(layout);
}
