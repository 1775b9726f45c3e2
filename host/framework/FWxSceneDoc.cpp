/*
 * Enters a scene document under its services in the interface set of its database, and takes it
 * out again when it is destroyed. The look-ups further down lead back to a scene document from
 * such a set, from the target being edited or from a component's document. They pass null along
 * when a link in the chain is absent.
 */
#include "host/framework/FWxSceneDoc.h"

#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/IFxAssemblyUtil.h"
#include "host/framework/IFxServerDocument.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

namespace {

// Leads back from the services to the document, whichever of them are there.
constexpr UTxGUID c_document = UTxGUID::FromName(u"FWxSceneDoc");

// f(identifier, service) for everything that a document enters.
template <class F>
void ForEachService(FWxSceneDoc* document, IFxInterface* meshContext, F f) {
  f(c_document, static_cast<IFxDocument*>(document));
  // The casts pick the base that belongs to the identifier, since the bases of one object may lie
  // at different addresses. Constructor and destructor share this list, so the same pointers that
  // were added are compared on removal.
  f(UTxGuidForIFxDocument, static_cast<IFxDocument*>(document));
  f(UTxGuidForIFxDocumentData, static_cast<IFxDocumentData*>(document));
  f(UTxGuidForIFxSegments, static_cast<IFxSegments*>(document));
  f(UTxGuidForIFxStyles, static_cast<IFxStyles*>(document));
  f(UTxGuidForIFxComponent, static_cast<IFxComponent*>(document));
  f(UTxGuidForIFxAttribHost, static_cast<IFxAttribHost*>(document));
  f(UTxGuidForIFxMeshContext, meshContext);
}

}  // namespace

FWxSceneDoc::FWxSceneDoc(RSeDatabase* database, IFxDocument::EType type) : m_database(database), m_type(type) {
  RSeInterfaceSet& set = database->Interfaces();
  ForEachService(this, &m_meshContext, [&](const UTxGUID& guid, IFxInterface* service) { set.Add(guid, service); });
}

FWxSceneDoc::~FWxSceneDoc() {
  // The database is still used here, so it has to outlive the document.
  RSeInterfaceSet& set = m_database->Interfaces();
  ForEachService(this, &m_meshContext, [&](const UTxGUID& guid, IFxInterface* service) {
    if (set.Find(guid) == service) set.Remove(guid);  // others may have taken its place
  });
  // Both are plain pointers shared by the whole process and would otherwise go on pointing to a
  // destroyed document.
  if (SVxDocUtil::s_active == this) SVxDocUtil::s_active = nullptr;
  if (SVxDocUtil::s_editing == this) SVxDocUtil::s_editing = nullptr;
}

RSeSegment* FWxSceneDoc::GetSegment() const { return m_segment ? m_segment : RSe::SegmentOf(m_database); }

RSeRef<TGxGroupNode> FWxSceneDoc::SceneRoot() const {
  // A root set on the document wins; else root 1 of the segment serves, and the result is null
  // when that is no group node.
  if (m_sceneRoot.HasTarget()) return m_sceneRoot;
  const RSeSegment* segment = GetSegment();
  return segment ? dynamic_cast<TGxGroupNode*>(segment->Root(1).GetTarget()) : nullptr;
}

RSeRef<TGxSceneNode> FWxSceneDoc::PartRoot() const { return m_partRoot.HasTarget() ? m_partRoot : SceneRoot(); }

RSeInterfaceSet* FWx::InterfaceSet(FWxSceneDoc* document) {
  return document ? &document->GetDatabase()->Interfaces() : nullptr;
}

FWxSceneDoc* SVxDocUtil::DocumentIn(const RSeInterfaceSet* set) { return RSe::Find<FWxSceneDoc>(set, c_document); }

FWxSceneDoc* SVxDocUtil::GetServerDocument(FWxSceneDoc* document) {
  const auto* served = RSe::Find<IFxServerDocument>(FWx::InterfaceSet(document), UTxGuidForIFxServerDocument);
  return served ? served->GetServerDocument() : document;
}

// Goes from the scene root to its edit target attribute, from there to the occurrence path, and
// answers with the document of the node at the path's top. Null without a root, attribute or path.
FWxSceneDoc* SVxDocUtil::GetDocumentOfEditTarget(const FWxSceneDoc* document) {
  const TGxSceneNode* root = document ? document->SceneRoot().GetTarget() : nullptr;
  const SmartPtr<TGxEditTargetAttr> target =
      root && root->Attributes() ? root->Attributes()->FindEditTargetAttr() : nullptr;
  const TGxScenePath* path = target ? target->GetOccurrencePath() : nullptr;
  if (!path) return nullptr;

  TGxScenePath live;
  // A live or empty path is taken as it is. A cached top has to be translated by the application;
  // if the service is missing, live stays empty and its top has no target.
  if (!path->Top().HasTarget() || !path->Top()->IsCachedNode()) live = *path;
  else if (const auto* assemblies = RSe::Find<IFxAssemblyUtil>(RSe::StaticInterfaceSet(), UTxGuidForIFxAssemblyUtil))
    assemblies->GetLivePath(*path, live);
  // An instance node is followed to what it places, so that the answer is the document of the
  // placed node and not of the one that holds the instance.
  const auto* instance = dynamic_cast<const TGxInstanceNode*>(live.Top().GetTarget());
  return DocumentOf(instance ? instance->InstancedNode().GetTarget() : live.Top().GetTarget());
}

FWxSceneDoc* SVxDocUtil::GetFactorySceneDoc(UFRxRep* member, std::int32_t loadOption) {
  const UFRxDocument* factory = member && member->Document() ? member->Document()->GetFactory() : nullptr;
  return factory ? factory->SceneDoc(loadOption) : nullptr;
}

FWxSceneDoc* SVxDocUtil::GetEditingLODMemberDoc(UFRxDocument* document) {
  const UFRxDocument* member = document ? document->GetEditingLODMember() : nullptr;
  // Asks only for a scene document that is already loaded, whereas GetFactorySceneDoc leaves that
  // choice to its caller.
  return member ? member->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr;
}
