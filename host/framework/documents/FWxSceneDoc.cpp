/*
 * Enters a document's services in the interface set of its database and takes them out again when
 * the document goes. The lookups of SVxDocUtil rest on that: they go from an object to an
 * interface set, and from there to the document. The destructor still reaches into the set, so the
 * database has to outlive the document. The graphics cache is shared, and what is lent out of it
 * keeps it alive by itself.
 */
#include "host/framework/documents/FWxSceneDoc.h"

#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxLWNotification.h"
#include "host/framework/documents/IFxAssemblyUtil.h"
#include "host/framework/documents/IFxServerDocument.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxSceneAttributes.h"

#include <sstream>

namespace {

// Leads back from the services to the document, whichever of them are there.
constexpr UTxGUID c_document = UTxGUID::FromName(u"FWxSceneDoc");

// f(identifier, service) for everything that a document enters.
template <class F>
void ForEachService(FWxSceneDoc* document, IFxInterface* meshContext, F f) {
  // Each cast picks the base that belongs to the identifier. The destructor compares the same
  // pointers with what it finds in the set, so entering and removing both have to go through this
  // one list.
  f(c_document, static_cast<IFxDocument*>(document));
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
  // Done in the body, when the members are already built, so the address of m_meshContext is that
  // of a finished object.
  ForEachService(this, &m_meshContext, [&](const UTxGUID& guid, IFxInterface* service) { set.Add(guid, service); });
}

FWxSceneDoc::~FWxSceneDoc() {
  RSeInterfaceSet& set = m_database->Interfaces();
  ForEachService(this, &m_meshContext, [&](const UTxGUID& guid, IFxInterface* service) {
    if (set.Find(guid) == service) set.Remove(guid);  // others may have taken its place
  });
  // Both are plain pointers for the whole process and would dangle if they still named this
  // document.
  if (SVxDocUtil::s_active == this) SVxDocUtil::s_active = nullptr;
  if (SVxDocUtil::s_editing == this) SVxDocUtil::s_editing = nullptr;
}

RSeSegment* FWxSceneDoc::GetSegment() const { return m_segment ? m_segment : RSe::SegmentOf(m_database); }

RSeRef<TGxGroupNode> FWxSceneDoc::SceneRoot() const {
  // A root that was set wins. Otherwise the segment is asked anew at each call, so a scene that is
  // restored later is found without telling the document.
  if (m_sceneRoot.HasTarget()) return m_sceneRoot;
  const RSeSegment* segment = GetSegment();
  return segment ? RSe::Cast<TGxGroupNode>(segment->Root(1).GetTarget()) : nullptr;
}

RSeRef<TGxSceneNode> FWxSceneDoc::PartRoot() const { return m_partRoot.HasTarget() ? m_partRoot : SceneRoot(); }

bool FWxSceneDoc::SetCacheFile(const WString& path) {
  m_cache = std::make_shared<CGx::CacheFile>();
  // The former cache is given up before the new file is read. A file that is refused therefore
  // leaves the document with no cache, not with the one before.
  if (!m_cache->Load(path)) m_cache = nullptr;
  return GraphicsFromCache();
}

// A loan outlasts the next SetCache.
UTxHolder<Ns::IStorageBase> FWxSceneDoc::GraphicsCacheStorage() const {
  // The function frees nothing. Its copy of the shared pointer is what keeps the cache file alive,
  // even after m_cache was replaced. Without a cache both pointers are null.
  return {m_cache.get(), [kept = m_cache](Ns::IStorageBase*) {}};
}

UTxHolder<CGx::CacheMetaDataSource> FWxSceneDoc::CacheMetaData() const {
  return {m_cache.get(), [kept = m_cache](CGx::CacheMetaDataSource*) {}};
}

std::int32_t FWxSceneDoc::CacheProperty() const { return m_cache ? m_cache->property : 0; }

UTxHolder<std::istream> FWxSceneDoc::OccurrenceDataStream() const {
  if (!m_cache) return {};
  // Each call writes the records into a stream of its own, so readers don't disturb each other's
  // position. The captured pointer owns that stream.
  const auto lines = std::make_shared<std::stringstream>();
  m_cache->WriteNotificationRecords(*lines);
  return {lines.get(), [lines](std::istream*) {}};
}

void FWxSceneDoc::SetCacheContext(UFRxRep* root, const UFRxPassiveOccPath& path) {
  // The holder is a temporary that lives to the end of this statement, and the stream with it:
  // Load has to be done reading when it returns.
  if (UFRxComponent* component = root ? root->Component() : nullptr)
    component->LWNotificationManager(true)->Load(OccurrenceDataStream().object, path);
}

RSeRef<RDxComponentInstance> FWxSceneDoc::FindComponentInstance(std::uint32_t id) const {
  // Calling an empty std::function would throw, so a document without a finder answers with an
  // empty reference.
  return m_findInstance ? m_findInstance(id) : RSeRef<RDxComponentInstance>();
}

RSeRef<RDxComponentInstance> AmRx::InstanceOf(const UFRxInstance* instance) {
  const UFRxComponent* owner = instance ? instance->Owner() : nullptr;
  // An instance's id counts in the assembly that owns it, so that assembly's document has to be
  // asked, not the one of the placed component.
  const FWxSceneDoc* assembly = owner ? owner->SceneDoc(UFRxDocument::MayLoad) : nullptr;
  return assembly ? assembly->FindComponentInstance(instance->Id()) : RSeRef<RDxComponentInstance>();
}

RSeInterfaceSet* FWx::InterfaceSet(FWxSceneDoc* document) {
  return document ? &document->GetDatabase()->Interfaces() : nullptr;
}

FWxSceneDoc* SVxDocUtil::DocumentIn(const RSeInterfaceSet* set) { return RSe::Find<FWxSceneDoc>(set, c_document); }

FWxSceneDoc* SVxDocUtil::GetServerDocument(FWxSceneDoc* document) {
  const auto* served = RSe::Find<IFxServerDocument>(FWx::InterfaceSet(document));
  return served ? served->GetServerDocument() : document;
}

FWxSceneDoc* SVxDocUtil::GetDocumentOfEditTarget(const FWxSceneDoc* document) {
  const TGxSceneNode* root = document ? document->SceneRoot().GetTarget() : nullptr;
  const SmartPtr<TGxEditTargetAttr> target =
      root && root->Attributes() ? root->Attributes()->FindEditTargetAttr() : nullptr;
  const TGxScenePath live = EditedOccurrence(target.get());
  // The last node of the path may be an instance, which stands in the assembly that places it. For
  // a part P placed in an assembly A, the instance would lead to A; the node that it instances
  // leads to P, where the editing takes place.
  const auto* instance = RSe::Cast<TGxInstanceNode>(live.Top().GetTarget());
  return DocumentOf(instance ? instance->InstancedNode().GetTarget() : live.Top().GetTarget());
}

FWxSceneDoc* SVxDocUtil::GetFactorySceneDoc(UFRxRep* member, std::int32_t loadOption) {
  const UFRxDocument* factory = member && member->Document() ? member->Document()->GetFactory() : nullptr;
  return factory ? factory->SceneDoc(loadOption) : nullptr;
}

FWxSceneDoc* SVxDocUtil::GetEditingLODMemberDoc(UFRxDocument* document) {
  const UFRxDocument* member = document ? document->GetEditingLODMember() : nullptr;
  // OnlyIfLoaded, so that a mere question doesn't load the member.
  return member ? member->SceneDoc(UFRxDocument::OnlyIfLoaded) : nullptr;
}
