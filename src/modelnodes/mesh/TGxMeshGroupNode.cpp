/*
 * Keeps the texture images of a mesh folder in two lists: m_images gives each its index, and
 * m_ownImages holds those that this node must keep alive. PushTextureImage adds to both, FixPtrs
 * rebuilds the second from the first, and Clone gives the target only the images that were made
 * for it. Older records pass through LoadMigrate and PostRestoreMigrate, which queues a step that
 * tells the child features their parent.
 */
#include "modelnodes/mesh/TGxMeshGroupNode.h"

#include "framework/core/Children.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "framework/core/SegmentMigration.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/graphics/values/GRxMaterial.h"
#include "modelnodes/mesh/TGxMeshFeatureNode.h"

template <>
struct RSeRow<TGxMeshGroupNode> {
  using T = TGxMeshGroupNode;
  using Parent = TGxGroupNode;
  static constexpr UTxLiteralStr name = u"TGxMeshGroupNode";
  static constexpr std::uint16_t version = 3;
  static constexpr bool finishesNewer = true;
  // A clone may outlive its source, or stand in another document: it has images of its own, with the same pixels.
  static constexpr std::tuple fields{RSeField(&T::m_subject), RSeField(&T::m_nodeId),
                                     RSeField(&T::m_images).ClonedAlong()};
  static constexpr auto LoadMigrate = &T::LoadMigrate;
  static constexpr auto FixPtrs = &T::FixPtrs;
  static constexpr auto PostRestore = &T::InitializeRestored;
  static constexpr auto PostRestoreMigrate = &T::PostRestoreMigrate;
  static constexpr auto Clone = &T::Clone;
};
RSE_REGISTER(TGxMeshGroupNode)
KWTG_HOOK(TGxMeshGroupNode, c_pMeshGroupExtra)

TGxMeshGroupNode::TGxMeshGroupNode() { StartAttributes(); }

TGxMeshGroupNode::TGxMeshGroupNode(RSeRef<RDxComponent>, RSeRef<RDxMeshFolder> folder) : MeshBranchNode(folder) {
  Start();
}

// m_ownImages is left out on purpose of ownership: the copy refers to the same images, and they
// must not get a second owner.
TGxMeshGroupNode::TGxMeshGroupNode(const TGxMeshGroupNode& other) : MeshBranchNode(other), m_images(other.m_images) {}

TGxMeshGroupNode& TGxMeshGroupNode::operator=(const TGxMeshGroupNode& other) {
  MeshBranchNode::operator=(other);
  // Images this node already owns stay in m_ownImages, though m_images no longer lists them.
  m_images = other.m_images;
  return *this;
}

TGxMeshGroupNode::~TGxMeshGroupNode() { Terminate(); }

RSeRef<TGxMeshGroupNode> TGxMeshGroupNode::BuildSceneNode(RSeRef<RDxComponent> component, FWxSceneDoc* document,
                                                          RSeRef<RDxMeshFolder> folder, bool flag) {
  return c_pExtra->BuildSceneNode(component, document, folder, flag);
}

void TGxMeshGroupNode::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

// --- Texture images --------------------------------------------------------------------------------------------------

std::int32_t TGxMeshGroupNode::PushTextureImage(const WString& path) {
  if (path.empty()) return -1;
  // Holds the image until a list owns it, so that each early return below deletes it and leaves
  // both lists unchanged.
  std::unique_ptr<TGxPersistentImage> kept(RSe::New<TGxPersistentImage>(this));
  GRxImage* image = kept->GetNewBlankImage();
  if (!image || !image->LoadFile(path, 0, 0, 0) || !kept->SetValid(true)) return -1;
  // Listed while kept still owns the image; ownership moves only on the next line.
  m_images.push_back(kept.get());
  m_ownImages.emplace_back(kept.release());
  // The index is the position just filled, so the first image gets 0.
  return static_cast<std::int32_t>(m_images.size()) - 1;
}

TGxPersistentImage* TGxMeshGroupNode::FilledImageAt(std::int32_t index) const {
  // The sign is tested before the cast below, which would turn -1 into a huge position. A
  // feature's c_noTexture thus ends here as null.
  if (index < 0 || index >= std::ssize(m_images)) return nullptr;
  TGxPersistentImage* image = m_images[static_cast<std::size_t>(index)].GetTarget();
  // An entry may exist and still have no pixels; callers see that as no image.
  return image && image->HasImage() ? image : nullptr;
}

GRxImage* TGxMeshGroupNode::GetTextureImage(std::int32_t index) const {
  const TGxPersistentImage* image = FilledImageAt(index);
  return image ? image->GetImage() : nullptr;
}

void TGxMeshGroupNode::SetHandleTextureImageRelease(std::int32_t index, bool handles) {
  if (TGxPersistentImage* image = FilledImageAt(index)) image->SetProviderToHandleImageRelease(handles);
}

UTxResult TGxMeshGroupNode::Clone(TGxMeshGroupNode* target, RSeCloneCommander*) {
  // The target's list must already be filled and as long as this one. An entry that differs was
  // made for the clone, so the target owns it; an equal one still belongs to this node. With A and
  // B here and C and B there, the target takes only C.
  for (std::size_t i = 0; i < m_images.size(); ++i)
    if (target->m_images[i] != m_images[i]) target->m_ownImages.emplace_back(target->m_images[i]);
  return {};
}

// --- Old documents ---------------------------------------------------------------------------------------------------

void TGxMeshGroupNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  stream.Read(m_subject);
  // Version 0 has a material before the id, which must be read past to reach it.
  if (GRxMaterial dropped; stored == 0) RSeCodec<GRxMaterial>::Load(dropped, stream);
  stream.Read(m_nodeId);
  // Of the versions read here only 2 carries images; 0 and 1 leave the list empty.
  if (stored == 2) RSeCodec<decltype(m_images)>::Load(m_images, stream);
}

UTxResult TGxMeshGroupNode::PostRestoreMigrate(RSeMetaContext& context) {
  constexpr std::int32_t c_isUnknownToFeatures = 2;
  const UTxResult result = InitializeRestored(context);
  // Queued whatever InitializeRestored answered, and only that answer is returned.
  QueueForMigration(this, RSe::SegmentOf(this), {RSeMeta<TGxMeshGroupNode>::Get(), c_isUnknownToFeatures});
  return result;
}

static void TellFeaturesTheirParent(TGxMeshGroupNode& group) {
  // Replaces whatever parent each feature had read from its own record.
  for (TGxMeshFeatureNode* feature : ChildrenOf<TGxMeshFeatureNode>(group)) feature->SetParent(&group);
}
static Migrator<TGxMeshGroupNode, TellFeaturesTheirParent> s_fixParents(u"TgxMeshGroupNodeFixFeatureParentMigrator");
