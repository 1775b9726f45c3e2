/*
 * Declares the nodes for the parts that make up a sheet, each tied to a class of model objects. A
 * node built from a model object calls its hook's SetSelector at the end of each level's
 * constructor, and OnInitialize repeats this in the same order, while the stream constructor sets
 * nothing up. Where a hook has operations besides those of SetUpHook, its Extra is written out
 * below the class; elsewhere KWTG_SET_UP_HOOK makes it.
 */
#pragma once

#include "annotations/sheet/DLxSketchNode.h"

// The frame of a sheet.
class KWTG_API DLxDrawBorderNode : public TypedNode<DLxDrawBorderNode, DLxDrawBorderInstance, DLxSketchNode> {
  KWTG_THIN_NODE(DLxDrawBorderNode)
  ~DLxDrawBorderNode() override { Terminate(); }

  RSeRef<DLxDrawBorderInstance> Logical() const { return m_model; }
};
KWTG_SET_UP_HOOK(DLxDrawBorderNode);

// The one that every drawing has, with its zones.
class KWTG_API DLxDefDrawBorderNode
    : public ThinNode<DLxDefDrawBorderNode, DLxDefDrawBorderInstance, DLxDrawBorderNode> {
  // Adds a c_pExtra beside the inherited one: a new node passes first through the hook of
  // DLxDrawBorderNode, then through this class's. Model() still returns the base's reference to a
  // DLxDrawBorderInstance.
  KWTG_THIN_NODE(DLxDefDrawBorderNode)
  ~DLxDefDrawBorderNode() override { Terminate(); }
};
KWTG_SET_UP_HOOK(DLxDefDrawBorderNode);

class KWTG_API DLxTitleBlockNode : public TypedNode<DLxTitleBlockNode, DLxTitleBlockInstance, DLxSketchNode> {
  KWTG_THIN_NODE(DLxTitleBlockNode)
  ~DLxTitleBlockNode() override { Terminate(); }

  RSeRef<DLxTitleBlockInstance> Logical() const { return m_model; }
  // Of the list's items but its texts. Without such items the box stays as it is.
  static void GetGeomBoundingBox(RSeRef<TGxDisplayList> list, BBox& box);
};
KWTG_SET_UP_HOOK(DLxTitleBlockNode);

// The hatching of a cut face.
class KWTG_API DLxCrossHatchNode
    : public TypedNode<DLxCrossHatchNode, DLxCrossHatchInstance, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxCrossHatchNode)
  ~DLxCrossHatchNode() override { Terminate(); }

  RSeRef<DLxCrossHatchInstance> Logical() const { return m_model; }

  void OnInitialize(RSeRef<RSeIDed> model) override;
  void RealizeNode(TGxRealizationContext* context) override;
  bool IsOkayToRenderThisPass(TGxRenderContext* context) override;

 private:
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
  UTxResult PostClone(DLxCrossHatchNode* source, RSeCloneCommander* commander);
};

class KWTG_API DLxCrossHatchNode::Extra
    : public SetUpHook<DLxCrossHatchNode, DLxCrossHatchNode::Extra, DLxCrossHatchNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  // Does nothing unless a hook overrides it, so PostClone by itself puts no clone into a scene.
  virtual void AddToScene(DLxCrossHatchNode*) {}  // a clone
};

// Marks in a view what a detail view shows.
class KWTG_API DLxDetailViewCalloutNode
    : public TypedNode<DLxDetailViewCalloutNode, DLxDetailViewCallout, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxDetailViewCalloutNode)
  ~DLxDetailViewCalloutNode() override { Terminate(); }

  RSeRef<DLxDetailViewCallout> Logical() const { return m_model; }
  double GetParentScale() const;  // of the view that it stands in
};

class KWTG_API DLxDetailViewCalloutNode::Extra
    : public SetUpHook<DLxDetailViewCalloutNode, DLxDetailViewCalloutNode::Extra, DLxDetailViewCalloutNode::c_pExtra> {
 public:
  using SetUpHook::SetUpHook;

  // Without an overriding hook the view counts as unscaled.
  virtual double GetParentScale(const DLxDetailViewCalloutNode&) const { return 1; }
};

class KWTG_API DLxPartListNode : public TypedNode<DLxPartListNode, DLxPartListTable, DLxAnnotationInstanceNode> {
  KWTG_THIN_NODE(DLxPartListNode)
  ~DLxPartListNode() override { Terminate(); }

  // Converts the reference that the annotation base hands out, where the other nodes here return
  // m_model.
  RSeRef<DLxPartListTable> Logical() const { return RSeRef<DLxPartListTable>(DLxAnnotationInstanceNode::Logical()); }
};
KWTG_SET_UP_HOOK(DLxPartListNode);
