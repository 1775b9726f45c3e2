#pragma once

#include "app/assembly/Assembly.h"
#include "app/cached/CachedLooks.h"
#include "host/scene/retained/TGxSpatialDBBridge.h"

#include <map>
#include <memory>
#include <set>

class AMxCachedGraphicsInstanceNode;
class AMxCachedGraphicsRootComponentNode;
class CachedWorkspace;
class FWxSceneDoc;
class KWxCachedGraphicsSceneBuilder;
class PMxBodyNode;
class TGxGraphicsContext;
class TGxSceneWalk;
class UFRxDocument;

// An assembly that is open light-weight: its cached scene hangs beside its live instances, and is brought up to date
// before each frame. Only what is edited, or was saved after the cache, is loaded. It outlives the views that show it.
class CachedAssembly {
 public:
  ~CachedAssembly();  // closes the scene; the documents stay
  CachedAssembly(const CachedAssembly&) = delete;
  CachedAssembly& operator=(const CachedAssembly&) = delete;

  bool IsFromCache() const { return m_record; }  // else views show the models
  Assembly Edit() const { return m_assembly; }
  AMxAssmNode& Root() const { return m_assembly.Node(); }
  CachedWorkspace& InWorkspace() const { return m_workspace; }

  // Of a view that shows the root, before its first frame. One that is not told shows both scenes and loads everything.
  void ShowIn(TGxSceneWalk& walk, TGxGraphicsContext& view);
  static void ShowModelsIn(TGxSceneWalk& walk);  // the same for a view of models, whatever its root
  void BringUpToDate();  // as before a frame, for whoever walks the cached scene without such a view

 private:
  friend class CachedWorkspace;
  class Observer;

  // The record is null without a cache; else the workspace has offered that.
  CachedAssembly(CachedWorkspace& workspace, const Assembly& assembly, UFRxDocument* record);
  void BuildScene();
  KWxCachedGraphicsSceneBuilder& Builder() const;

  // --- For the workspace --------------------------------------------------------------------------------------------
  void LoadGraphics();  // now, where no frame has yet
  void Follow(const UFRxDocument& edited, const std::set<std::uint32_t>& moved, bool hasOtherLooks);
  void FollowDrag(const UFRxDocument& edited, const AssemblyChange& drag);
  bool IsSettled() const { return m_isSettled; }  // it needs no cache any more

  // --- Around the library's refresh ---------------------------------------------------------------------------------
  bool PrepareRefresh();  // false when none is due
  void FollowEditTarget();
  void VouchForReplacedBodies();
  void FinishRefresh();
  bool HasPlaceFor(const UFRxPassiveOccPath& assembly, UFRxPassiveOccPath placed) const;
  void ShowLooks();
  void ShowDragged();
  void Settle();

  CachedWorkspace& m_workspace;
  Assembly m_assembly;
  UFRxDocument* m_record;
  std::uint64_t m_shownStamp = 0;
  TGxSpatialDBBridge m_bridge;
  RSeRef<AMxCachedGraphicsInstanceNode> m_instance;
  RSeRef<AMxCachedGraphicsRootComponentNode> m_component;
  std::unique_ptr<Observer> m_observer;
  std::set<RSeRef<PMxBodyNode>> m_replacingInCache;  // the bodies that the root had put in when it was saved
  ShownLooks m_looks;
  std::map<UFRxPassiveOccPath, OlGeMatrix3d> m_dragged;
  bool m_hasRefreshedInDrag = false;
  bool m_areLooksDue = true;
  bool m_isSettled = false;
};

// While it lives a command is at work in the document, and cached scenes go on showing it as it was.
class BusyDocument {
 public:
  explicit BusyDocument(Document& document);
  ~BusyDocument();
  BusyDocument(const BusyDocument&) = delete;
  BusyDocument& operator=(const BusyDocument&) = delete;

 private:
  const FWxSceneDoc* m_document;
};
