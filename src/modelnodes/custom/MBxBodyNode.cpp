/*
 * Draws, realizes and measures a body of a body set by way of PMxBodyNode, and tells the hook
 * c_pMBExtra when the display list has been filled. TellingOfFilling wraps steps that may fill the
 * list along the way; WithItsEdges adds the hook's preparation and the edge styles, and serves
 * Render and RealizeNode. Where filling is the purpose, as in PopulateBodyDL, the hook is told
 * directly.
 */
#include "modelnodes/custom/MBxBodyNode.h"

#include "framework/core/Registry.h"
#include "host/framework/model/PartObjects.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/view/TGxGraphicsContext.h"

template <>
struct RSeRow<MBxBodyNode> {
  using Parent = PMxBodyNode;
  static constexpr UTxLiteralStr name = u"MBxBodyNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&MBxBodyNode::m_bodySet), RSeField(&MBxBodyNode::m_setFlags).Since(1)};
  static constexpr auto Load = &MBxBodyNode::Load;
};
RSE_REGISTER(MBxBodyNode)
KWTG_HOOK(MBxBodyNode, c_pMBExtra)

MBxBodyNode::MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<RDxBody> body, RSeRef<RDxBodySet> set, std::int32_t flags,
                         bool init)
    : PMxBodyNode(part, body, init, None), m_bodySet(set), m_setFlags(static_cast<std::uint8_t>(flags)) {
  // The flags were narrowed to one byte above, so a new flag must fit in the low eight bits.
  if (init) c_pMBExtra->DisplayListPopulated(this);
}

MBxBodyNode::MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<MBxBodyNode> source,
                         const std::vector<MIxBODY>& modelerBodies)
    : PMxBodyNode(part, source, modelerBodies, source->GetSubType()),
      m_bodySet(source->m_bodySet),
      m_setFlags(source->m_setFlags) {
  c_pMBExtra->DisplayListPopulated(this);
}

MBxBodyNode::MBxBodyNode(RSeRef<PMxPartNode> part, RSeRef<MBxBodyNode> source, const MIxBODY& modelerBody)
    : MBxBodyNode(part, source, std::vector{modelerBody}) {}

// Before there were flags, whatever named a set was a member of it.
void MBxBodyNode::Load(RSeStream& stream) {
  // The flags are stored only since version 1, so for version 0 they are derived from the set,
  // which must have been read by now.
  if (stream.GetMetaContext().GetMT()->Version() == 0) m_setFlags = m_bodySet.Value() ? Member : 0;
}

// For steps that fill the display list where that is due.
template <class Step>
void MBxBodyNode::TellingOfFilling(Step step) {
  // Settled before the step, since the step itself may make the list valid and hide that it was
  // due.
  const bool isDue = IsActive() && !IsDisplayListValid();
  step();
  if (isDue) c_pMBExtra->DisplayListPopulated(this);
}

template <class Step>
void MBxBodyNode::WithItsEdges(TGxGraphicsContext* view, Step draw) {
  TellingOfFilling([&] {
    c_pMBExtra->PrepareDraw(this);
    const bool forces = view && !IsBodySetMember() && !view->IsRenderStyleOn(TGxRenderStyle::EdgesAndSilhouettes);
    // Both setters are named locals so that they outlive draw(); as temporaries they would be gone
    // before it.
    const GCRenderStyleSetter exactly(forces ? view : nullptr, TGxRenderStyle::EdgesAndSilhouettes);
    const GCRenderStyleSetter edges(forces ? view : nullptr, TGxRenderStyle::Edges);
    draw();
  });
}

void MBxBodyNode::Render(TGxRenderContext* context) {
  if (context) WithItsEdges(context->GraphicsContext(), [&] { PMxBodyNode::Render(context); });
}

bool MBxBodyNode::HasCompleteLevel() {
  const BodyLevelTable& levels = GetBodyDL()->GetBuilder()->Levels();
  for (std::int32_t level = 0; level < levels.GetNumLevels(); ++level)
    if (levels.IsValid(level) && levels.IsComplete(level)) return true;
  return false;
}

void MBxBodyNode::RealizeNode(TGxRealizationContext* context) {
  if (!context || !context->GetRenderContext()) return;
  // This kind of realization goes straight to the base class, without the hook's preparation, the
  // edge styles or Activate.
  if (IsMTRealization(context->GetRealizeAction())) return PMxBodyNode::RealizeNode(context);
  WithItsEdges(context->GetRenderContext()->GraphicsContext(), [&] {
    // One level that is both valid and complete is enough to do without Activate.
    if (!HasCompleteLevel()) Activate();
    PMxBodyNode::RealizeNode(context);
    constexpr std::int32_t c_alwaysWithEdges = 3;
    // Set after the base class has realized the node, so that the base cannot replace the mode.
    if (!IsBodySetMember()) context->DisplayMode(c_alwaysWithEdges);
  });
}

void MBxBodyNode::Select(TGxSelectionContextBase* context) {
  if (context) c_pMBExtra->Select(this, context);
}

BBox MBxBodyNode::BoundingBox(TGxSceneContext* context) {
  BBox box;
  TellingOfFilling([&] { box = PMxBodyNode::BoundingBox(context); });
  return box;
}

void MBxBodyNode::ReFacetBeforeSaving() {
  TellingOfFilling([&] { PMxBodyNode::ReFacetBeforeSaving(); });
}

void MBxBodyNode::PrepareForProgramaticSave() {
  PMxBodyNode::PrepareForProgramaticSave();
  c_pMBExtra->DisplayListPopulated(this);
}

void MBxBodyNode::PopulateBodyDL() {
  PMxBodyNode::PopulateBodyDL();
  // If this runs inside a TellingOfFilling step that was due, the hook hears of it here and again
  // when the step ends, so DisplayListPopulated must bear being repeated.
  c_pMBExtra->DisplayListPopulated(this);
}
