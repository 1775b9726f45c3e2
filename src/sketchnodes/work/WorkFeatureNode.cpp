/*
 * Gives work features their common behaviour in the scene: placement, visibility, bounds and line
 * appearance. PlacedWorkNode picks the matrix, and WorkFeatureNode adds the checks on the
 * attribute that a subclass supplies through AttributeIn. Subclasses call the colour and dump
 * helpers from their own overrides.
 */
#include "sketchnodes/work/WorkFeatureNode.h"

#include "framework/nodes/FlatDrawing.h"
#include "host/runtime/IDumpObj.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "sketchnodes/work/WorkGlyphs.h"

void PlacedWorkNode::FillNodeScenePath(std::uint32_t id, TGxScenePath& path) {
  // The id starts as 0, so a search for 0 also matches a node that was never given one.
  if (GetNodeId() == id) path.Push(this);
}

const OlGeMatrix3d& PlacedWorkNode::Matrix(TGxSceneContext* context) {
  SmartPtr<AMxPositionOverrideAttribute> position;
  // An assembly override needs a context to be found in; without one the node's own matrix
  // applies.
  const bool isMoved = context && GetPositionOverrideAttributeFromContext(context, this, position);
  return isMoved ? position->GetOverrideMatrix() : m_matrix;
}

bool PlacedWorkNode::PassesVisitFilter(TGxNodeVisitFilter* filter) {
  // The flag excludes: a filter that has WorkGeometry set turns the node away, and no filter lets
  // it pass.
  return !filter || !filter->GetFilterFlag(TGxNodeVisitFilter::WorkGeometry);
}

void WorkFeatureNode::Render(TGxRenderContext* context) {
  if (!workglyph::IsLeftOut(context)) PlacedWorkNode::Render(context);
}

// Measures the items with the view's primitive attributes, hence the empty box when there is no
// view.
BBox WorkFeatureNode::BoundingBox(TGxSceneContext* context) {
  const TGxGraphicsContext* view = context ? context->GraphicsContext() : nullptr;
  return view ? OnBoundingBox(context, view->GetPrimAttrCtx()) : BBox();
}

bool WorkFeatureNode::Has2DComponent() const { return !Retains2D() && PlacedWorkNode::Has2DComponent(); }

// With no context or no attribute stack nothing can hide the node, so it counts as visible. The
// context's own hidden state comes next and wins over an attribute that says visible; a missing
// attribute hides nothing.
bool WorkFeatureNode::IsVisible(TGxSceneContext* context) {
  const SmartPtr<TGxAttributeStack> stack = context ? context->AttributeStack() : nullptr;
  if (!stack) return true;
  if (context->IsNodeHidden()) return false;
  const WorkFeatureAttribute* attribute = AttributeIn(stack.get());
  return !attribute || attribute->GetVisibility();
}

void WorkFeatureNode::RealizeNode(TGxRealizationContext* context) { Realize2D(*this, context, {.marksView = true}); }

void WorkFeatureNode::ColorLines(TGxDLNodePrimAttrStack& stack, const GRxColor& color) {
  // Pushed without a target item, in contrast to the fill material of a work plane, which names
  // its mesh.
  stack.Push(RSe::New<TGxColorMaterialPrimAttr>(nullptr, color, workglyph::c_translated));
}

void WorkFeatureNode::StyleLines(TGxDLNodePrimAttrStack& stack, const GRxLineStyle& style) {
  // A solid style is skipped, so it does not cancel a pattern pushed earlier.
  if (style.pattern != GRxLineStyle::Solid)
    stack.Push(RSe::New<TGxLineStylePrimAttr>(nullptr, style, workglyph::c_translated));
}

void WorkFeatureNode::DumpNode(RSeDumpAttrs& attrs) {
  // Goes straight to TGxSceneNode, so what the classes in between would dump is left out.
  TGxSceneNode::Dump_Attributes(attrs);
  attrs.AddAttr(u"%FN7NodeId", m_nodeId);
}

void WorkFeatureNode::DumpFlags(RSeDumpAttrs& attrs) const {
  attrs.AddAttr(u"DCSegVisiblityCache", m_visibilityCache);
  attrs.AddAttr(u"BaseGeometry", m_isBaseGeometry);
  attrs.AddAttr(u"UCSGeometry", m_isUCSGeometry);
  attrs.AddAttr(u"Observing", false);  // nothing sets these two; who reads dumps expects the lines
  attrs.AddAttr(u"Destroy", false);
}
