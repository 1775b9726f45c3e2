#pragma once

#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/framework/model/SketchObjects.h"
#include "sketchnodes/sketch/SketchNodeBase.h"

// Shows a 3D sketch. The hook fills its display list, at once whenever the node is told to rebuild, and notes in the
// maps which item shows what.
class KWTG_API S3xSketch3dNode : public Observing<S3xSketch3dNode, SketchNodeBase> {
  RSE_CLASS(S3xSketch3dNode)
 public:
  class Extra;
  using Item = RSeRef<TGxDisplayListItem>;

  explicit S3xSketch3dNode(const RSeRef<RDxSketch3d>& sketch);  // may be empty
  explicit S3xSketch3dNode(const RSeStream* stream) : Observing(stream) {}
  ~S3xSketch3dNode() override;

  RSeRef<RDxSketch3d> GetSketch3d() const { return m_sketch; }
  void SetSketch(RSeRef<RDxSketch3d> sketch);

  void AddSplineHandlesToDisplayList(RSeRef<RDxGeometry3>& spline);
  void RemoveSplineHandlesFromDisplayList();

  // What shows what; empty where nothing does.
  Item LookUp(RSeRef<RDxGeometry3> geometry) const { return Find(m_geometry, geometry); }
  Item LookUp(RSeRef<RDxConstraint3> constraint) const { return Find(m_constraints, constraint); }
  Item LookUpGeometry(RSeRef<RDxGeometry3> geometry) const { return Find(m_boxes, geometry); }  // its box of glyphs
  Item LookUpCoincidentDot(RSeRef<RDxGeometry3> geometry) const { return Find(m_dots, geometry); }

  // False for a copy and for the oldest documents: some items have no entry until the list is rebuilt.
  bool AreMapsWhole() const { return m_areMapsWhole; }

  // For the hook. Only the first two maps are stored.
  void GeomMapSet(RSeRef<RDxGeometry3> geometry, Item item) { m_geometry[geometry] = item; }
  void DimConstraintMapSet(RSeRef<RDxConstraint3> constraint, Item item) { m_constraints[constraint] = item; }
  void BoxMapSet(RSeRef<RDxGeometry3> geometry, Item item) { m_boxes[geometry] = item; }
  void CoincidentDotMapSet(RSeRef<RDxGeometry3> geometry, Item item) { m_dots[geometry] = item; }
  void GeomMapErase(RSeRef<RDxGeometry3> geometry) { m_geometry.erase(geometry); }
  void EraseFromMaps(const RSeRefBase& model);  // which may be deleted; its items stay
  using GeomMapIterator = ItemMap<RDxGeometry3>::const_iterator;
  GeomMapIterator GeomMapBegin() const { return m_geometry.begin(); }
  GeomMapIterator GeomMapEnd() const { return m_geometry.end(); }
  GeomMapIterator GeomMapNext(GeomMapIterator entry) const { return ++entry; }

  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  void Invalidate(bool deep, std::int32_t code) override;
  void AddToXML(TGxXMLContext* xml) const override;
  const std::type_info& GetTypeId() const override { return typeid(S3xSketch3dNode); }
  bool IsVisible(TGxSceneContext* context) override;
  ENodeType NodeType() const override { return Sketch3D; }
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;
  RSeRef<RDxSketch3d> Model() const { return m_sketch; }
  bool IsActive() override;

  void CleanUp();

  void BeforeSave(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult Clone(S3xSketch3dNode* target, RSeCloneCommander* commander);

  ItemMap<RDxGeometry3> m_geometry, m_boxes, m_dots;
  ItemMap<RDxConstraint3> m_constraints;
  RSeRef<RDxSketch3d> m_sketch;
  bool m_isListValid = false;  // only stored and dumped
  bool m_areMapsWhole = true;
};

class KWTG_API S3xSketch3dNode::Extra : public HookChain<S3xSketch3dNode::Extra, S3xSketch3dNode::c_pExtra> {
 public:
  virtual void AddSplineHandlesToDisplayList(S3xSketch3dNode*, RSeRef<RDxGeometry3>&) {}
  virtual void RemoveSplineHandlesFromDisplayList(S3xSketch3dNode*) {}
  virtual void UpdateSketchCache(S3xSketch3dNode*, RSeRef<RSeIDed>) {}  // the visibility; also before each save
  virtual void OnInitialize(S3xSketch3dNode*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(S3xSketch3dNode*, RSeRef<RSeIDed>) {}
  virtual bool OnEvent(S3xSketch3dNode*, const RSeEvent*) { return false; }
  virtual void Erased(S3xSketch3dNode*, void*) {}
  virtual void BuildDisplayList(S3xSketch3dNode*, TGxGraphicsContext*) {}  // list and maps are empty
  virtual void SetSelector(S3xSketch3dNode*) {}                            // before each pick
  virtual bool IsTessaly() const { return false; }
  virtual bool IsSketchActive(S3xSketch3dNode*) { return false; }
};
