#pragma once

#include "host/framework/model/ATxAttribManager.h"
#include "host/framework/model/IFxDocument.h"
#include "host/framework/model/ModelObjects.h"
#include "host/framework/styles/FBxStylesManager.h"
#include "host/graphics/values/GRxColor.h"
#include "host/modeler/meshes/IFxMeshContext.h"
#include "host/scene/view/TGxValue.h"
#include "host/utility/UFRxPassiveOccPath.h"
#include "host/utility/UTxHolder.h"

#include <functional>
#include <iosfwd>
#include <memory>

namespace CGx {
class CacheFile;
class CacheMetaDataSource;
}  // namespace CGx
namespace Ns {
class IStorageBase;
}

class FWxRenderingStyle;
class RDxComponentInstance;
class RSeDatabase;
class TGxGroupNode;
class TGxSceneNode;
class TGxTextStyleManager;
class UFRxDocument;
class UFRxInstance;
class UFRxRep;

// What a document has chosen, or is about to.
class FWxSelectionSet {
 public:
  TGX_GET(GRxColor, Color, 0, 0.5f, 1, 1)
};

// The named ways in which an assembly shows and colours its occurrences.
class FWxDesignViewManager {
 public:
  bool HasActiveDesignView() const { return m_active.HasTarget(); }
  RSeRef<RSeIDed> GetActiveDesignView(bool) const { return m_active; }
  void SetActiveDesignView(const RSeRef<RSeIDed>& view) { m_active = view; }

 private:
  RSeRef<RSeIDed> m_active;
};

// How a component is to be placed.
class FWxPartAssemblyFileOptions {
 public:
  TGX_BOTH(bool, AllowsCachedPreview, true)
};

// A document as the scene sees it. It belongs to the application, is made before its database is restored and goes
// before it. In between everything in the database finds it, and the services that it offers.
class FWxSceneDoc : public IFxDocument,
                    public IFxDocumentData,
                    public IFxSegments,
                    public IFxStyles,
                    public IFxComponent,
                    public IFxAttribHost {
 public:
  FWxSceneDoc(RSeDatabase* database, IFxDocument::EType type);
  ~FWxSceneDoc() override;
  FWxSceneDoc(const FWxSceneDoc&) = delete;
  FWxSceneDoc& operator=(const FWxSceneDoc&) = delete;

  RSeDatabase* GetDatabase() const { return m_database; }
  EType GetDocumentType() const override { return m_type; }
  bool IsPartDocument() const override { return m_type == Part; }
  bool IgnoresNeverVisible() const override { return m_ignoresNeverVisible; }
  void SetIgnoresNeverVisible(bool ignores) { m_ignoresNeverVisible = ignores; }

  TGX_GET(WString, Path)  // of its file; empty before it was saved
  std::int32_t IsDirty(bool) const { return m_dirty; }
  void SetDirty(bool dirty) { m_dirty = dirty; }
  TGX_IS(bool, LWResolvedState, true)  // while false, next to nothing of the document can be looked up

  // The segment with the scene: the one that was made first, unless set. Its root 1 is the scene's root, unless set;
  // the part's node, or a parent of it, is the scene's root, unless set.
  RSeSegment* GetSegment() const override;
  void SetSegment(RSeSegment* segment) { m_segment = segment; }
  RSeRef<TGxGroupNode> SceneRoot() const;
  void SetSceneRoot(const RSeRef<TGxGroupNode>& root) { m_sceneRoot = root; }
  RSeRef<TGxSceneNode> PartRoot() const;
  void SetPartRoot(const RSeRef<TGxSceneNode>& root) { m_partRoot = root; }

  RSeRef<RDxComponent> GetComponent() const override { return m_component; }
  void SetComponent(const RSeRef<RDxComponent>& component) { m_component = component; }

  FBxStylesManager* GetStylesManager() const override { return &m_styles; }
  ATxAttribManager* GetManager() override { return &m_attributes; }
  TGX_BOTH(RSeRef<FWxRenderingStyle>, RenderingStyle)       // the part's own colour
  TGX_GET(TGxTextStyleManager*, TextStyleManager, nullptr)  // not owned
  TGX_BOTH(RSeRef<RSeIDed>, GroundPlaneSource)              // the node that the model stands on; may be empty
  TGX_GET(void*, FirstViewPosition, nullptr)                // null: no window shows the document

  FWxSelectionSet* GetPreSelectionSet() { return &m_preSelection; }
  TGX_BOTH(FWxDesignViewManager*, DesignViewManager, nullptr)  // not owned; null: not loaded

  // Its graphics cache. Without one, and after a file that was refused, the holders are empty.
  bool SetCacheFile(const WString& path);
  void SetCache(std::shared_ptr<CGx::CacheFile> cache) { m_cache = std::move(cache); }
  bool GraphicsFromCache() const { return m_cache != nullptr; }
  UTxHolder<Ns::IStorageBase> GraphicsCacheStorage() const;
  std::int32_t CacheProperty() const;
  UTxHolder<CGx::CacheMetaDataSource> CacheMetaData() const;
  UTxHolder<std::istream> OccurrenceDataStream() const;

  // Its cache is about to show that occurrence of another assembly, which takes over the notification records.
  void SetCacheContext(UFRxRep* root, const UFRxPassiveOccPath& path);

  // The model of the component that an assembly places under an id; empty without one.
  using InstanceFinder = std::function<RSeRef<RDxComponentInstance>(std::uint32_t id)>;
  RSeRef<RDxComponentInstance> FindComponentInstance(std::uint32_t id) const;
  void SetInstanceFinder(InstanceFinder find) { m_findInstance = std::move(find); }

 private:
  class MeshContext : public IFxNamedInterface<UTxGuidForIFxMeshContext, IFxMeshContext> {
   public:
    MIxBlendrixContext* GetBlendrixContext() override { return &m_context; }

   private:
    MIxBlendrixContext m_context;
  };

  RSeDatabase* m_database;
  EType m_type;
  bool m_ignoresNeverVisible = false;
  bool m_dirty = false;
  RSeSegment* m_segment = nullptr;
  RSeRef<TGxGroupNode> m_sceneRoot;
  RSeRef<TGxSceneNode> m_partRoot;
  RSeRef<RDxComponent> m_component;
  mutable FBxStylesManager m_styles;
  ATxAttribManager m_attributes;
  FWxSelectionSet m_preSelection;
  MeshContext m_meshContext;
  std::shared_ptr<CGx::CacheFile> m_cache;
  InstanceFinder m_findInstance;
};

struct AmRx {
  // Loads the assembly that owns the instance, but not what that places. Empty for null, and without a model.
  static RSeRef<RDxComponentInstance> InstanceOf(const UFRxInstance* instance);
};

namespace FWx {
RSeInterfaceSet* InterfaceSet(FWxSceneDoc* document);  // null without a document
}

// Which document is which.
struct SVxDocUtil {
  // Of an object, a reference, a segment or a database; null outside a document.
  template <class T>
  static FWxSceneDoc* DocumentOf(const T& placed) {
    return DocumentIn(RSe::InterfaceSet(placed));
  }

  // Those that stand behind a member of a family of parts, and behind a level of detail. Null without.
  static FWxSceneDoc* GetFactorySceneDoc(UFRxRep* member, std::int32_t loadOption);
  static FWxSceneDoc* GetEditingLODMemberDoc(UFRxDocument* document);

  static FWxSceneDoc* GetServerDocument(FWxSceneDoc* document);  // in whose windows it is shown; as a rule, itself
  static FWxSceneDoc* GetDocumentOfEditTarget(const FWxSceneDoc* document);  // null while nothing is edited in place

  // The one that the user works in, and the one that he edits there.
  static FWxSceneDoc* GetActiveDocument() { return s_active; }
  static void SetActiveDocument(FWxSceneDoc* document) { s_active = document; }
  static FWxSceneDoc* GetActiveEditingDocument() { return s_editing; }
  static void SetActiveEditingDocument(FWxSceneDoc* document) { s_editing = document; }

 private:
  friend class FWxSceneDoc;
  static FWxSceneDoc* DocumentIn(const RSeInterfaceSet* set);

  [[gnu::visibility("default")]] static inline FWxSceneDoc* s_active = nullptr;
  [[gnu::visibility("default")]] static inline FWxSceneDoc* s_editing = nullptr;
};
