#pragma once

#include "app/model/Document.h"
#include "app/model/Places.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/framework/model/AssemblyObjects.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/retained/TGxCacheShape.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"
#include "tests/support/Objects.h"

#include <map>

// Cached scenes over records and caches that are made by hand.
namespace handmade {

inline UFRxPassiveOccPath Path(const WString& key) { return UFRxPassiveOccPath(key); }

inline std::size_t TransientObjects() { return ObjectsIn(RSe::TransientSegment()).size(); }

// A document with an empty scene, and its record. It is not in memory until somebody asks for that.
class File {
 public:
  explicit File(IFxDocument::EType type) : document(type) {
    record.Type(type);
    record.SetSceneDocFinder([this](std::int32_t option) {
      isLoaded |= option == UFRxDocument::MayLoad && !isMissing;
      return isLoaded ? &Doc() : nullptr;
    });
    Doc().SetSceneRoot(RSe::New<TGxGroupNode>(document.Graphics()));
    Doc().SetInstanceFinder([this](std::uint32_t id) { return m_models[id]; });
  }

  FWxSceneDoc& Doc() { return document.SceneDoc(); }

  UFRxInstance& Place(std::uint32_t id, File* placed, const OlGeMatrix3d& position = {}) {
    m_models[id] = RSe::New<RDxComponentInstance>(document.Model(), position);
    return record.Component()->AddInstance(id, placed ? placed->record.Rep() : nullptr);
  }

  // Made at the first call.
  CGx::CacheFile& Cache() {
    if (!m_cache) Doc().SetCache(m_cache = std::make_shared<CGx::CacheFile>());
    return *m_cache;
  }
  // One triangle, with corners at the origin and one unit along x and y.
  void CacheBody(const WString& key, std::int32_t id) {
    TGxCacheShape::Piece triangle;
    triangle.points = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    triangle.indices = {0, 1, 2};
    const auto shape = std::make_shared<TGxCacheShape>(std::vector{triangle});
    Cache().items.push_back({key, std::make_shared<TGxCacheLeaf>(TGxCacheLeaf{.id = id, .shape = shape})});
  }
  CGx::CacheMetaDatum& CacheDatum(const WString& key) {
    auto& datum = Cache().metaData[Path(key)];
    if (!datum) datum = std::make_shared<CGx::CacheMetaDatum>();
    return *datum;
  }

  UFRxDocument record;
  Document document;
  bool isLoaded = false, isMissing = false;

 private:
  std::map<std::uint32_t, RSeRef<RDxComponentInstance>> m_models;
  std::shared_ptr<CGx::CacheFile> m_cache;
};

// The tree of an assembly's instances, below its scene root while this lives. Nothing is loaded yet.
class Scene {
 public:
  explicit Scene(File& assembly, TGxSpatialDBBridge* otherBridge = nullptr)
      : sceneRoot(assembly.Doc().SceneRoot()),
        root(RSe::New<AMxCachedGraphicsRootComponentNode>(RSe::TransientSegment(), 0u, assembly.record.Rep())),
        rootInstance(RSe::New<AMxCachedGraphicsInstanceNode>(RSe::TransientSegment(), nullptr, nullptr, root)),
        builder(*root->MakeSceneBuilder(assembly.record.Rep(), rootInstance.GetTarget(),
                                        otherBridge ? otherBridge : &bridge, nullptr,
                                        KWxCachedGraphicsSceneBuilder::WithPositionOverrides)) {
    root->SetInstanceObserver(rootInstance);
    rootInstance->SetBuilder(&builder);
    sceneRoot->AddChild(rootInstance);
  }
  Scene(const Scene&) = delete;
  ~Scene() {
    if (rootInstance.HasTarget()) rootInstance->Destroy(true);
  }

  // Null without.
  AMxCachedGraphicsInstanceNode* Instance(const WString& key) {
    return RSe::Cast<AMxCachedGraphicsInstanceNode>(builder.Find(key).GetTarget());
  }
  KWxCachedGraphicsComponentNode* Component(const WString& key) {
    return Instance(key) ? Instance(key)->InstancedComponent() : nullptr;
  }

  TGxSpatialDBBridge bridge;
  RSeRef<TGxGroupNode> sceneRoot;
  RSeRef<AMxCachedGraphicsRootComponentNode> root;
  RSeRef<AMxCachedGraphicsInstanceNode> rootInstance;
  KWxCachedGraphicsSceneBuilder& builder;
};

}  // namespace handmade
