/*
 * Keeps a part node in a document's scene, with body nodes under it. Model objects go into the
 * model segment and their nodes into the graphics segment, and each node is made with the object
 * it shows. SetHole changes a body in the modeller and then notifies the observers.
 */
#include "app/Part.h"

#include "app/Document.h"
#include "bodydl/PMxPartDrawAttr.h"
#include "framework/Children.h"
#include "framework/NodeAttributes.h"
#include "host/framework/ModelObjects.h"
#include "host/modeler/mix.h"
#include "host/scene/TGxToleranceList.h"

static RSeRef<FWxRenderingStyle> MakeStyle(Document& document, const GRxColor& color) {
  auto* style = RSe::New<FWxRenderingStyle>(document.Model(), u"Colour");
  style->SetRenderAttributes(GRxMaterial(color));
  return style;
}

Part::Part(Document& document)
    : m_document(document), m_node(FindChild<PMxPartNode>(*document.SceneRoot().GetTarget())) {
  // A part node already in the scene is taken over with the colour it has; the default colour goes
  // just to a new one.
  if (m_node.HasTarget()) return;
  auto* part = RSe::New<RDxPart>(document.Model());
  document.SceneDoc().SetComponent(part);
  m_node = RSe::New<PMxPartNode>(document.Graphics(), part);
  document.SceneRoot()->AddChild(m_node);
  SetColor({0.62f, 0.68f, 0.74f, 1});
}

void Part::SetColor(const GRxColor& color) {
  FindAttr<PMxPartDrawAttr>(Node())->SetPartMaterial(MakeStyle(m_document, color));
  Node().Invalidate(true, TGxSceneNode::Appearance);
}

PMxBodyNode& Part::Add(const MIxBODY& modelerBody) {
  auto* body = RSe::New<RDxBody>(m_document.Model());
  body->SetBody(modelerBody);
  auto* node = RSe::New<PMxBodyNode>(m_document.Graphics(), m_node, body, true, PMxBodyNode::None);
  TGxToleranceList saved;
  saved.SetStandard();
  node->SetMustBeSavedTolerances(saved);
  Node().AddChild(node);
  return *node;
}

PMxBodyNode& Part::Add(const MIxBODY& modelerBody, const GRxColor& color) {
  PMxBodyNode& node = Add(modelerBody);
  node.SetColor(MakeStyle(m_document, color));
  return node;
}

void Part::SetHole(PMxBodyNode& box, double radius) {
  // The hole is made while the event's arguments are worked out, so observers hear of it once
  // set_hole has returned.
  BodyChangedEvent changed(box.GetBody(), mix::set_hole(box.GetBody()->GetBody(), radius));
  RSeNotifier::NotifyOf(changed);
}

RSeBytes Part::Save() {
  // Has to come before the document is written, so that the stored bytes hold the new facets.
  Node().ReFacetBeforeSaving();
  return m_document.Save();
}
