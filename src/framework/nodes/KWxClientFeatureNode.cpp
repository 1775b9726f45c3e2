/*
 * Ties a collection of client graphics to a component and a client feature, and leaves the
 * application's part to the hook c_pExtra. A node built in code tells the hook, gets its
 * visibility attribute and then initialises itself with the feature. A restored node goes through
 * InitializeRestored, unless PostRestoreMigrate can queue it with TGxMeshSceneObjectMigrator. The
 * destructor calls Terminate while the members still exist.
 */
#include "framework/nodes/KWxClientFeatureNode.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Registry.h"
#include "framework/nodes/TGxMeshSceneObjectMigrator.h"
#include "host/framework/model/PartObjects.h"

template <>
struct RSeRow<KWxClientFeatureNode> {
  using T = KWxClientFeatureNode;
  using Parent = TGxClientGraphicsCollectionNode;
  static constexpr UTxLiteralStr name = u"KWxClientFeatureNode";
  static constexpr std::uint16_t version = 1;
  static constexpr std::tuple fields{RSeField(&T::m_component), RSeField(&T::m_clientFeature), RSeField(&T::m_nodeId)};
  static constexpr auto PostRestore = &T::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
  static constexpr bool passesBaseResult = true;
};
RSE_REGISTER(KWxClientFeatureNode)
KWTG_HOOK(KWxClientFeatureNode, c_pExtra)

RSeRef<KWxClientFeatureNode> KWxClientFeatureNode::Extra::BuildSceneNode(RSeRef<RDxComponent>, FWxSceneDoc*,
                                                                         RSeRef<RDxClientFeature>, bool) {
  return {};
}

KWxClientFeatureNode::KWxClientFeatureNode(RSeRef<RDxComponent> component, RSeRef<RDxClientFeature> clientFeature)
    : m_component(component), m_clientFeature(clientFeature) {
  c_pExtra->SetSelector(this);
  // The feature may be empty: SetVisible is called just for one with a target, while SetSelector
  // and Initialize run either way.
  if (clientFeature.HasTarget()) c_pExtra->SetVisible(clientFeature);
  PushAttr<KWxUserVisibilityAttr>(*this);
  Initialize(clientFeature);
}

KWxClientFeatureNode::~KWxClientFeatureNode() { Terminate(); }

RSeRef<KWxClientFeatureNode> KWxClientFeatureNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                                  RSeRef<RDxClientFeature> clientFeature, bool flag) {
  return c_pExtra->BuildSceneNode(component, document, clientFeature, flag);
}

const std::type_info& KWxClientFeatureNode::GetTypeId() const { return typeid(KWxClientFeatureNode); }

// Up to version 0 meshes were client features too. What becomes of those is the application's to say.
UTxResult KWxClientFeatureNode::PostRestoreMigrate(RSeMetaContext& context) {
  // A queued node returns a default result without being initialised here, because the migrator
  // hands it to IFxMeshUtil later.
  return TGxMeshSceneObjectMigrator::Queue(*this) ? UTxResult() : InitializeRestored(context);
}
