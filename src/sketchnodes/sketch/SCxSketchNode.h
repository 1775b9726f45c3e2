#pragma once

#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/framework/model/SketchObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "sketchnodes/sketch/SketchNodeBase.h"

#include <utility>

// Shows a planar sketch. The hook fills its display list and notes in the maps which item shows what. Invalidating
// only takes note: the next draw, pick or box brings the list up to date. Pictures, blocks and spline handles are
// children.
class KWTG_API SCxSketchNode : public Observing<SCxSketchNode, SketchNodeBase> {
  RSE_CLASS(SCxSketchNode)
 public:
  class Extra;
  using Item = RSeRef<TGxDisplayListItem>;

  explicit SCxSketchNode(const RSeRef<RDxPlanarSketch>& sketch);  // may be empty
  explicit SCxSketchNode(const RSeStream* stream) : Observing(stream) {}
  ~SCxSketchNode() override;

  RSeRef<RDxPlanarSketch> GetSketch() const { return m_sketch; }
  void SetSketch(RSeRef<RDxPlanarSketch> sketch);

  // --- Bringing the list up to date ----------------------------------------------------------------------------------

  enum EFlags : std::uint32_t {
    WantsUpdate = 0x01,       // of what changed alone
    WantsRebuild = 0x02,      // no update will do
    IsUpToDate = 0x04,        // wins over all others
    WasDeep = 0x08,           // some invalidation since
    WasToldToRebuild = 0x10,  // some invalidation since, with the code Rebuild
    SkipsOnCreation = 0x20,   // the application's, as the next
    ForCachedScenes = 0x100,
  };
  bool IsFlagOn(std::uint32_t flags) const { return m_flags & flags; }
  void SetFlag(std::uint32_t flags) { m_flags |= flags; }
  void ClearFlag(std::uint32_t flags) { m_flags &= ~flags; }
  void SetFlags(std::uint32_t flags) { m_flags = flags; }

  // Whether a node, or null, is such a sketch. It hangs in a component for cached scenes, and shows only in its blocks.
  static bool IsForCachedScenes(const TGxSceneNode* node) {
    const auto* sketch = RSe::Cast<SCxSketchNode>(node);
    return sketch && sketch->IsFlagOn(ForCachedScenes);
  }

  bool GetIncrementalUpdate() const { return IsFlagOn(WantsUpdate); }
  void SetIncrementalUpdate(bool on);  // once off, it stays off until the list was rebuilt
  void RebuildDisplayListIfNecessary(bool force, TGxSceneContext* context);

  void UpdateNodes();
  void AddSplineHandlesToDisplayList(RSeRef<RDxSpline2>& spline, bool all);
  void RemoveSplineHandlesFromDisplayList();

  // --- What shows what; empty where nothing does
  // -----------------------------------------------------------------------

  Item LookUp(RSeRef<RDxGeometry2> geometry) const { return Find(m_geometry, geometry); }
  Item LookUp(RSeRef<RDxConstraint2> constraint) const { return Find(m_constraints, constraint); }
  Item LookUp(RSeRef<RDxString> text) const { return Find(m_strings, text); }
  Item LookUpGeometry(RSeRef<RDxGeometry2> geometry) const { return Find(m_boxes, geometry); }  // its box of glyphs
  Item LookUpCoincidentDot(RSeRef<RDxGeometry2> geometry) const { return Find(m_dots, geometry); }
  Item LookUpDOF(RSeRef<RDxGeometry2> geometry) const { return Find(m_freedoms, geometry); }
  bool IsGeometryInDOFMap(RSeRef<RDxGeometry2> geometry) const { return m_freedoms.contains(geometry); }
  RSeRef<TGxDisplayListNode> LookUpHandle(RSeRef<RDxPoint2> point, RSeRef<RDxSpline2> spline) const {
    return Find(m_handles, {point, spline});
  }

  // For the hook. Only the first three maps are stored.
  void GeomMapSet(RSeRef<RDxGeometry2> geometry, Item item) { m_geometry[geometry] = item; }
  void ConstraintMapSet(RSeRef<RDxConstraint2> constraint, Item item) { m_constraints[constraint] = item; }
  void StringMapSet(RSeRef<RDxString> text, Item item) { m_strings[text] = item; }
  void BoxMapSet(RSeRef<RDxGeometry2> geometry, Item item) { m_boxes[geometry] = item; }
  void CoincidentDotMapSet(RSeRef<RDxGeometry2> geometry, Item item) { m_dots[geometry] = item; }
  void DOFMapSet(RSeRef<RDxGeometry2> geometry, Item item) { m_freedoms[geometry] = item; }
  void HandleMapSet(RSeRef<RDxPoint2> point, RSeRef<RDxSpline2> spline, RSeRef<TGxDisplayListNode> handle) {
    m_handles[{point, spline}] = handle;
  }
  ItemMap<RDxGeometry2>::const_iterator GeomMapBegin() const { return m_geometry.begin(); }
  ItemMap<RDxGeometry2>::const_iterator GeomMapEnd() const { return m_geometry.end(); }
  void GeomMapErase(RSeRef<RDxGeometry2> geometry) { m_geometry.erase(geometry); }
  void EraseFromMaps(const RSeRefBase& model);  // which may be deleted; its items stay
  void DestroyHandlesOf(RSeRef<RDxSpline2> spline);
  void DestroyHandles();
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }  // only stores

  // --- Kept for the application
  // ----------------------------------------------------------------------------------------

  bool SkipOnCreationFlag() const { return IsFlagOn(SkipsOnCreation); }
  void SetSkipOnCreationFlag(bool on) { on ? SetFlag(SkipsOnCreation) : ClearFlag(SkipsOnCreation); }
  bool GetShowAllConstraints() const { return m_showsAllConstraints; }
  void SetShowAllConstraints(bool on) { m_showsAllConstraints = on; }
  bool GetLastShowAllConstraints() const { return m_showedAllConstraints; }
  void SetLastShowAllConstraints(bool on) { m_showedAllConstraints = on; }
  RSeRef<TGxDisplayList> GetOptimizedDL() const { return m_optimized; }  // the node's, until its list changes
  void SetOptimizedDL(RSeRef<TGxDisplayList> list);

  // --- As a scene node
  // -------------------------------------------------------------------------------------------------

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // with those of the children
  void Invalidate(bool deep, std::int32_t code) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(SCxSketchNode); }
  bool IsVisible(TGxSceneContext* context) override;
  ENodeType NodeType() const override { return PlanarSketch; }
  void OnUpdateCompiledAttributes(TGxCompiledPrimAttribute* compiled) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  friend Observing;
  friend void GatherConstraints(SCxSketchNode& node);
  static HookHead<Extra> c_pExtra;
  RSeRef<RDxPlanarSketch> Model() const { return m_sketch; }
  bool IsActive() override;

  void BuildAnew(TGxSceneContext* context);
  void CleanUp();
  void DestroyHandle(RSeRef<TGxDisplayListNode> handle);

  void BeforeSave(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(SCxSketchNode* target, RSeCloneCommander* commander);

  RSeRef<RDxPlanarSketch> m_sketch;
  OlGeMatrix3d m_matrix;  // from the plane of the sketch to the model
  ItemMap<RDxGeometry2> m_geometry, m_freedoms, m_boxes, m_dots;
  ItemMap<RDxConstraint2> m_constraints;
  ItemMap<RDxString> m_strings;
  std::map<std::pair<RSeRef<RDxPoint2>, RSeRef<RDxSpline2>>, RSeRef<TGxDisplayListNode>> m_handles;
  bool m_showsAllConstraints = false, m_showedAllConstraints = false;
  RSeOwningRef<TGxDisplayList> m_optimized;
  std::uint32_t m_flags = 0;
};

class KWTG_API SCxSketchNode::Extra : public HookChain<SCxSketchNode::Extra, SCxSketchNode::c_pExtra> {
 public:
  virtual void AddSplineHandlesToDisplayList(SCxSketchNode*, RSeRef<RDxSpline2>&, bool) {}
  virtual void RemoveSplineHandlesFromDisplayList(SCxSketchNode*) {}
  virtual void SetMatrix(SCxSketchNode*) {}
  virtual void UpdateSketchCache(SCxSketchNode*, RSeRef<RSeIDed>) {}  // matrix and visibility; also before each save
  virtual void OnInitialize(SCxSketchNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(SCxSketchNode*, RSeRef<RSeIDed>) {}
  virtual bool OnEvent(SCxSketchNode*, const RSeEvent*) { return false; }
  virtual void Erased(SCxSketchNode*, void*) {}
  virtual void UpdateNodes(SCxSketchNode*) {}                            // the items of what changed
  virtual void BuildDisplayList(SCxSketchNode*, TGxGraphicsContext*) {}  // list and maps are empty
  virtual void SetSelector(SCxSketchNode*) {}                            // before each pick
  virtual bool IsTessaly() const { return false; }
  virtual void SetUpTextStyleManager(SCxSketchNode*, RSeRef<RDxPlanarSketch>) {}
  virtual bool IsSketchActive(SCxSketchNode*) { return false; }
};
