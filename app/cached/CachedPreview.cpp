/*
 * Draws an assembly as a single transient node below the root of another, straight from its stored
 * cache. The constructor reads the cache, works hidden and coloured occurrences into its items,
 * and loads what remains through a temporary document. After that only the node's matrix changes,
 * until closing destroys it.
 */
#include "app/cached/CachedPreview.h"

#include "app/cached/CacheStructure.h"
#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedWorkspace.h"
#include "cachedgraphics/scene/KwTgCachedGraphicsUtil.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "modelnodes/assembly/AMxTransientInstanceNode.h"

namespace {

// As the attributes of a scene would work out: the highest priority wins, and the innermost among equals.
OccurrenceLook LookAt(const UFRxPassiveOccPath& occurrence, const Looks& looks) {
  // With priorities 2 outside and 1 inside the outer colour stays; with 1 and 1 the inner one
  // replaces it. A hidden level ends the search at once, whatever the colours, since it hides all
  // below it.
  OccurrenceLook inForce;
  UFRxPassiveOccPath path;
  for (const std::uint32_t id : occurrence.InstanceIds()) {
    path.PushBack(id);
    const auto found = looks.find(path);
    if (found == looks.end()) continue;
    const OccurrenceLook& look = found->second;
    if (look.isHidden) return look;
    if (look.color && look.colorPriority >= inForce.colorPriority) inForce = look;
  }
  return inForce;
}

Looks AllLooks(CachedWorkspace::Cache& cache) {
  const CacheStructure structure(*cache.file);
  Looks looks;
  for (const auto& [path, datum] : cache.file->metaData)
    if (const auto document = structure.DocumentAt(path); document && cache.looks.contains(*document))
      AddLooks(looks, path, cache.looks[*document]);
  return looks;
}

// Works on copies, so the leaf passed in keeps its own colours. Pieces other than triangles keep
// their style, and the box still holds because no geometry changes.
std::shared_ptr<const TGxCacheLeaf> Painted(const TGxCacheLeaf& leaf, const GRxColor& color) {
  GRxMaterial material(color);
  if (leaf.bodyFlags & (TGxCacheLeaf::c_isFaded | TGxCacheLeaf::c_isSubstitute))  // in any colour
    material.SetTransparency(leaf.shape->MainMaterial().GetTransparency());
  std::vector<TGxCacheShape::Piece> pieces = leaf.shape->Pieces();
  for (TGxCacheShape::Piece& piece : pieces)
    if (piece.kind == TGxCacheShape::Piece::Triangles) piece.style.material = material;
  auto painted = std::make_shared<TGxCacheLeaf>(leaf);
  painted->shape = std::make_shared<TGxCacheShape>(std::move(pieces), leaf.shape->Box());
  return painted;
}

// A preview is one node, with no place for the attributes of occurrences.
void WorkLooksIntoItems(CachedWorkspace::Cache& cache) {
  using Node = TGxSceneNode;
  // The items are replaced in the file itself. That does not reach the caches offered to scenes,
  // since ReadCache loads a new file at each call.
  const Looks looks = AllLooks(cache);
  std::vector<TGxCacheItem> shown;
  for (const TGxCacheItem& item : cache.file->items) {
    const Node::ENodeType kind = item.leaf->kind;
    const bool isBody = kind == Node::Body || kind == Node::MeshBody;
    const OccurrenceLook look = LookAt(ItemKey(item.key).occurrence, looks);
    if (look.isHidden || !item.leaf->shape) continue;
    // Only bodies take the colour of an occurrence; the custom kinds pass with their own, and any
    // other kind is dropped.
    if (isBody && look.color) shown.push_back({item.key, Painted(*item.leaf, *look.color)});
    else if (isBody || kind == Node::CustomBody || kind == Node::CustomGraphicsGroup) shown.push_back(item);
  }
  cache.file->items = std::move(shown);
}

}  // namespace

CachedPreview::CachedPreview(CachedAssembly& into, const WString& name, const OlGeMatrix3d& place) : m_into(into) {
  std::optional<CachedWorkspace::Cache> cache = into.InWorkspace().ReadCache(name);
  if (!cache) return;
  WorkLooksIntoItems(*cache);
  Document standIn(IFxDocument::Assembly);
  standIn.SceneDoc().SetCache(cache->file);

  using namespace KwTgCachedGraphicsUtil;
  if (!IsCachedGraphicsAvailableForPreview(SVxDocUtil::DocumentOf(&into.Root()), &standIn.SceneDoc(), nullptr) ||
      !LoadCachedGraphicsForPreview(&into.Root(), &standIn.SceneDoc(), m_node)) {
    Close();
    return;
  }
  // Placed before it joins the scene, so that it does not first appear at the origin.
  m_node->SetMatrix(place);
  into.Root().AddChild(m_node);
}

// The assembly must outlive a shown preview, since closing goes through its root.
CachedPreview::~CachedPreview() { Close(); }

void CachedPreview::Close() {
  if (!m_node.HasTarget()) return;
  m_node->Destroy(true);
  KwTgCachedGraphicsUtil::ClearPreviewNodesIfNecessary(&m_into.Root());
}

void CachedPreview::MoveTo(const OlGeMatrix3d& place) {
  // Without a cache there is no node, and moving does nothing.
  if (!IsShown()) return;
  m_node->SetMatrix(place);
  m_node->NotifyChanges(TGxSceneNode::Transform);
}
