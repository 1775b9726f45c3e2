#include "modelnodes/part/PMxBodyNodeWrapper.h"

#include "framework/core/Registry.h"
#include "host/scene/view/TGxGraphicsContext.h"

template <>
struct RSeRow<PMxBodyNodeWrapper> {
  using Parent = PMxBodyNode;
  static constexpr UTxLiteralStr name = u"PMxBodyNodeWrapper";
  static constexpr bool transient = true;
  static constexpr std::uint32_t wrapper = 0x4000;  // for other libraries; the runtime does not read it
  static constexpr std::uint32_t flags = RSeMetaType::Always | RSeMetaType::Identity | wrapper;
};
RSE_REGISTER(PMxBodyNodeWrapper)

// The wrapper of a node that is still to be filled would have the hook fill it too, with all the bodies. And it shows
// no levels but those that the node has, which may be none before its first draw.
static RSeRef<PMxBodyNode> Filled(RSeRef<PMxBodyNode> node) {
  if (node->IsActive() && !node->IsDisplayListValid()) node->PopulateBodyDL();
  TGxBodyDLBuilder& builder = *node->GetBodyDL()->GetBuilder();
  if (builder.Levels().HasValidCompleteLevel()) return node;
  constexpr double c_tolerance = 0.02;  // of the diagonal
  TGxGraphicsContext anyView;
  anyView.SetModelTolerance(c_tolerance * builder.GetDiagonal());
  builder.PopulateLevelOfDetail(builder.ChooseLevel(anyView));
  return node;
}

PMxBodyNodeWrapper::PMxBodyNodeWrapper(RSeRef<PMxBodyNode> wrapped, std::uint32_t bodyId)
    : PMxBodyNode(Filled(wrapped)) {
  TGxBodyDLBuilder &own = *m_bodyDL.GetBuilder(), &source = *wrapped->GetBodyDL()->GetBuilder();
  m_bodyDL.Passivate({});
  own.Levels() = source.Levels();
  own.DeleteCribbedLODs();  // the other node drops their items when its views no longer need them
  source.AddAsRemoteFacesEdges(bodyId, m_nodeIds, own);
  own.SetAspect(BodyDLEngine::NoGeometryResourcesAspect, true);
}

// Its own lists go with the display list; what stands in them is the other node's.
PMxBodyNodeWrapper::~PMxBodyNodeWrapper() {
  const TGxBodyDLBuilder& builder = *m_bodyDL.GetBuilder();
  for (TGxDisplayList* list : {builder.GetFaceList(), builder.GetEdgeList()})
    if (list) list->RemoveAll(false);
}
