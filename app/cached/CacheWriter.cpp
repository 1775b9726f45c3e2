/*
 * Builds the cache of an assembly from nodes in memory, from former leaves of parts whose stamp
 * still fits, and, where a component is out of reach, from what the former cache showed at the
 * same occurrence. The walk follows the records of the instances from the outside in and gathers
 * leaves, replaced bodies and metadata to take over. Only then is the metadata collected from the
 * scene and completed with the former one. At the end, documents that may not be shown as they are
 * on record lose their stamps.
 */
#include "app/cached/CacheWriter.h"

#include "app/assembly/Assembly.h"
#include "app/cached/CacheStructure.h"
#include "app/cached/ComponentContent.h"
#include "app/cached/LeafRecorder.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/documents/FWxSceneDoc.h"
#include "host/utility/Held.h"
#include "modelnodes/part/PMxBodyNode.h"

#include <set>

namespace {

// What a cache shows of a part, wherever that stands.
struct CachedPart {
  std::uint64_t stamp = 0;
  UFRxPassiveOccPath occurrence;  // from which it is taken
  ComponentLeaves leaves;
  std::shared_ptr<CGx::CacheMetaDatum> datum;
};

// By their names. Occurrences with replaced bodies do not show the part as it is.
std::map<WString, CachedPart> PartsIn(const CGx::CacheFile& cache) {
  std::set<UFRxPassiveOccPath> replaced;
  // The paths of replaced bodies are relative to the assembly that replaces them, so they are
  // joined to its own before items are compared with them.
  for (const auto& [path, datum] : cache.metaData)
    for (const auto& [below, body] : datum->GetBodyOverrideMap()) replaced.insert(Below(path, below));

  const CacheStructure structure(cache);
  std::map<WString, CachedPart> parts;
  for (const TGxCacheItem& item : cache.items) {
    const ItemKey key(item.key);
    const auto place = structure.DocumentAt(key.occurrence);
    const auto datum = cache.metaData.find(key.occurrence);
    if (!place || datum == cache.metaData.end() || replaced.contains(key.occurrence)) continue;
    const CGx::CacheFile::Document& document = cache.documents[*place];
    const auto [part, isNew] = parts.try_emplace(document.path);
    if (isNew) part->second = {document.stamp, key.occurrence, {}, datum->second};
    // Only the first usable occurrence gives its leaves. For a bolt at 1 and at 2, those at 2
    // would put every leaf in twice.
    if (part->second.occurrence == key.occurrence) part->second.leaves.push_back({key.inSketch, item.leaf});
  }
  return parts;
}

// Flags and place are the occurrence's own.
void TakeContent(const CGx::CacheMetaDatum& from, CGx::CacheMetaDatum& datum) {
  for (const auto& [path, block] : from.SketchInstances()) datum.PushSketchInstance(path, block.matrix, block.nodeId);
  datum.SetBodyOverrideMap(from.GetBodyOverrideMap());
  datum.SetPositionOverrideMap(from.GetPositionOverrideMap());
}

// Places in sub-assemblies depend on what the user edits just now, which is in no cache.
CGx::CacheMetaDataMap MetaDataOf(const Assembly& assembly) {
  const Held nothingActive(SVxDocUtil::GetActiveDocument(), static_cast<FWxSceneDoc*>(nullptr),
                           SVxDocUtil::SetActiveDocument);
  AMxCachedGraphicsDataCollector collector;
  collector.TraverseSceneRoot(&assembly.Node());
  return std::move(collector.GetPktMap());
}

class CacheWriter {
 public:
  explicit CacheWriter(const CGx::CacheFile& former)
      : m_former(former), m_formerStructure(former), m_formerParts(PartsIn(former)) {}

  // For one call only, since the cache is moved out at the end. The structure comes first, as the
  // stamps changed last are those of its documents.
  CGx::CacheFile Write(const Assembly& assembly, UFRxDocument& record) {
    m_cache.TakeStructure(record);
    AddAssembly(assembly, record, {});

    m_cache.metaData = MetaDataOf(assembly);
    // Where the collector has found the occurrence too, its own datum stays and only takes the
    // content; otherwise the former datum goes in whole.
    for (const auto& [occurrence, former] : m_takenOver)
      if (const auto [datum, isNew] = m_cache.metaData.emplace(occurrence, former); !isNew)
        TakeContent(*former, *datum->second);
    for (CGx::CacheFile::Document& document : m_cache.documents)
      if (m_outdated.contains(document.path)) document.stamp = c_stampOfUnsaved;
    return std::move(m_cache);
  }

 private:
  void AddAssembly(const Assembly& assembly, UFRxDocument& record, const UFRxPassiveOccPath& at) {
    // Before the instances, because AddInstance and AddComponent look up what is replaced at their
    // occurrence.
    NoteReplacedBodies(assembly.Node(), at);
    AddComponent(assembly.Node(), at);
    const UFRxComponent& component = *record.Component();
    for (std::int32_t i = 0; i < component.Instances(); ++i) {
      const UFRxInstance& instance = *component.Instance(i);
      // The record says which instances there are, the assembly has their nodes; one without a
      // node is passed over.
      const AMxComponentInstanceNode* node = assembly.NodeOf(instance.Id());
      if (node && instance.RefdDocument() && !instance.Suppressed() && !instance.IsInstanceToFactory())
        AddInstance(*node, *instance.RefdDocument(), Below(at, instance.Id()));
    }
  }

  void AddInstance(const AMxComponentInstanceNode& node, UFRxDocument& placed, const UFRxPassiveOccPath& at) {
    // Former leaves come first, as they spare reading the part. They show it with its own bodies,
    // so an occurrence with replaced ones needs the component itself.
    if (const CachedPart* part = m_replaced.contains(at) ? nullptr : FormerPart(placed)) {
      AddLeaves(part->leaves, at);
      if (!part->datum->SketchInstances().empty()) m_takenOver.emplace_back(at, part->datum);
      return;
    }
    KWxComponentNode* component = node.GetComponentNode().GetTarget();
    if (auto* assembly = RSe::Cast<AMxAssmNode>(component)) AddAssembly(Assembly(*assembly), placed, at);
    else if (component) AddComponent(*component, at);
    else TakeOver(placed, at, true);
  }

  // With all below it. Nobody can tell here how a replaced body looks now, since the part lends it its colours.
  void TakeOver(UFRxDocument& record, const UFRxPassiveOccPath& at, bool isCurrent) {
    // Goes by the records alone, since there are no nodes here.
    const auto place = m_formerStructure.DocumentAt(at);
    const auto datum = m_former.metaData.find(at);
    const CGx::CacheFile::Document* former = place ? &m_former.documents[*place] : nullptr;
    // The former cache must have shown this very document here, unsuppressed. Otherwise nothing is
    // drawn, and the document counts as outdated with all below it.
    const bool isShown = former && former->path == record.Path() && datum != m_former.metaData.end() &&
                         !datum->second->IsFlagOn(CGx::InstanceType::Suppressed);
    if (!isShown) return MarkOutdated(record);
    AddLeaves(FormerLeavesAt(at), at);
    m_takenOver.emplace_back(at, datum->second);
    // Handed down to the instances: below something out of date nothing passes for current, even
    // if its own stamp fits.
    isCurrent = isCurrent && former->stamp == record.Stamp() && !m_replaced.contains(at);
    if (!isCurrent) m_outdated.insert(record.Path());

    const UFRxComponent& component = *record.Component();
    for (std::int32_t i = 0; i < component.Instances(); ++i)
      if (const UFRxInstance& instance = *component.Instance(i); instance.RefdDocument() && !instance.Suppressed())
        TakeOver(*instance.RefdDocument(), Below(at, instance.Id()), isCurrent);
  }

  // Each document once: what is left out since it would show too much has no end of occurrences.
  void MarkOutdated(UFRxDocument& record) {
    // The set also serves as the memory of the walk, so a document met again ends it there.
    if (!m_outdated.insert(record.Path()).second) return;
    const UFRxComponent& component = *record.Component();
    for (std::int32_t i = 0; i < component.Instances(); ++i)
      if (UFRxDocument* placed = component.Instance(i)->RefdDocument()) MarkOutdated(*placed);
  }

  const ComponentLeaves& FormerLeavesAt(const UFRxPassiveOccPath& occurrence) {
    // Sorted by occurrence on first need, so that not every lookup goes through all items. An
    // occurrence without items gets an empty list.
    if (m_formerLeaves.empty())
      for (const TGxCacheItem& item : m_former.items) {
        const ItemKey key(item.key);
        m_formerLeaves[key.occurrence].push_back({key.inSketch, item.leaf});
      }
    return m_formerLeaves[occurrence];
  }

  const CachedPart* FormerPart(UFRxDocument& record) const {
    const auto part = m_formerParts.find(record.Path());
    // A loaded part may have been edited since its stamp was taken, so its nodes are used instead.
    const bool isOfUse = part != m_formerParts.end() && record.Type() == UFRxDocument::Part &&
                         !record.SceneDoc(UFRxDocument::OnlyIfLoaded) && part->second.stamp == record.Stamp();
    return isOfUse ? &part->second : nullptr;
  }

  // Assemblies are met from the outside in, and the outer one has the last word.
  void NoteReplacedBodies(const AMxAssmNode& assembly, const UFRxPassiveOccPath& at) {
    // Keeps the entry that is there already: if the outer assembly has replaced body 7 of an
    // occurrence, what an inner one puts in its place is ignored.
    for (const ReplacedBody& body : ReplacedBodiesOf(assembly))
      m_replaced[Below(at, body.occurrence->PassiveOccPath())].emplace(body.id, body.by.GetTarget());
  }

  void AddComponent(KWxComponentNode& component, const UFRxPassiveOccPath& at) {
    // Each component is recorded once, however often it is placed; 200 equal bolts share their
    // leaves.
    const auto [recorded, isNew] = m_recorded.try_emplace(&component);
    if (isNew) recorded->second = m_recorder.LeavesOf(component);
    const auto replaced = m_replaced.find(at);
    if (replaced == m_replaced.end()) return AddLeaves(recorded->second, at);

    // A copy, since the recorded leaves serve the other occurrences too. A body for which no new
    // leaf can be made keeps its old one.
    ComponentLeaves leaves = recorded->second;
    for (TGxCacheItem& item : leaves)
      if (const auto body = replaced->second.find(static_cast<std::uint32_t>(item.leaf->id));
          body != replaced->second.end() && item.leaf->kind == TGxSceneNode::Body)
        if (auto leaf = m_recorder.LeafOf(component, body->first, *body->second)) item.leaf = std::move(leaf);
    AddLeaves(leaves, at);
  }

  void AddLeaves(const ComponentLeaves& leaves, const UFRxPassiveOccPath& at) {
    // Items of the outermost assembly have no occurrence in front. Elsewhere an item "_3" in a
    // sketch block follows the key of its occurrence, and ItemKey parts them again at the "_".
    const WString key = at.InstanceIds().empty() ? WString() : at.MakePassiveKey();
    for (const TGxCacheItem& item : leaves) m_cache.items.push_back({key + item.key, item.leaf});
  }

  const CGx::CacheFile& m_former;
  CacheStructure m_formerStructure;
  std::map<UFRxPassiveOccPath, ComponentLeaves> m_formerLeaves;  // once something is out of reach

  CGx::CacheFile m_cache;
  LeafRecorder m_recorder;
  std::map<WString, CachedPart> m_formerParts;
  std::map<const KWxComponentNode*, ComponentLeaves> m_recorded;
  std::map<UFRxPassiveOccPath, std::map<std::uint32_t, PMxBodyNode*>> m_replaced;  // by the ids of the parts' bodies
  std::vector<std::pair<UFRxPassiveOccPath, std::shared_ptr<CGx::CacheMetaDatum>>> m_takenOver;
  std::set<WString> m_outdated;  // documents of which the cache may not show the state on record
};

}  // namespace

CGx::CacheFile MakeCache(const Assembly& assembly, UFRxDocument& record, const CGx::CacheFile& former) {
  return CacheWriter(former).Write(assembly, record);
}
