/*
 * Declares the nodes that show a centre of gravity as a point and as planes through it. The common
 * base keeps the parent and the matrix that places the node, and each derived class supplies the
 * items through its Build. Each of the two also has its own hook class, Extra, through which the
 * application learns which node is being picked. A plane has two corners besides, which its static
 * builders take as arguments, so they can fill other lists too.
 */
#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "sketchnodes/work/KWxCOGNode.h"

// A child of a centre of gravity: it stands where its parent says, and has one size on the screen.
class KWTG_API COGWorkNode : public WorkGlyphNode {
 public:
  // Leaves the parent and the matrix to the stored fields, which the registration row of each
  // derived class lists; a field added here must be added to both rows.
  explicit COGWorkNode(const RSeStream* stream) : WorkGlyphNode(stream) {}

  // Refreshes m_matrix and returns a reference to it, so a kept reference changes with the next
  // call and ends with the node.
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override;
  virtual OlGePoint3d GetPoint();  // the origin without a parent

 protected:
  COGWorkNode(RSeRef<KWxCOGNode> cog, std::int32_t depth, std::int32_t priority);
  // Not virtual: each derived class names it in its registration row, and it brings the matrix up
  // to date before a save.
  void BeforeSave(RSeStream&);

  // May be empty; the node then stands at the origin and is saved without being built for it.
  RSeRef<KWxCOGNode> m_cog;
  // The rotation is fixed at construction, while the translation is only as recent as the last
  // call of Matrix.
  OlGeMatrix3d m_matrix;
};

class KWTG_API KWxCOGWorkplaneNode : public COGWorkNode {
  RSE_CLASS(KWxCOGWorkplaneNode)
 public:
  class Extra;
  // Separate bits, so that the kind can share m_flags with other flags; a new kind needs a bit
  // that is not in use there.
  enum EKind : std::int32_t { XY = 2, ZY = 4, XZ = 8 };  // among the flags

  KWxCOGWorkplaneNode(RSeRef<KWxCOGNode> cog, std::int32_t kind);
  explicit KWxCOGWorkplaneNode(const RSeStream* stream) : COGWorkNode(stream) {}

  // Items that are built follow only through UpdateBox.
  const OlGePoint3d& GetLowerLeft() const { return m_lowerLeft; }
  void SetLowerLeft(const OlGePoint3d& corner) { m_lowerLeft = corner; }
  const OlGePoint3d& GetUpperRight() const { return m_upperRight; }
  void SetUpperRight(const OlGePoint3d& corner) { m_upperRight = corner; }

  static void BuildDisplayList(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight,
                               RSeRef<TGxDisplayList> list);
  static void UpdateBox(const OlGePoint3d& lowerLeft, const OlGePoint3d& upperRight, RSeRef<TGxDisplayList> list);

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 private:
  static HookHead<Extra> c_pExtra;

  // Hands the node's own corners and list to the static builder.
  void Build(TGxSceneContext*) override { BuildDisplayList(m_lowerLeft, m_upperRight, m_displayList); }

  // In the plane's own coordinates, before m_matrix turns and moves them.
  OlGePoint3d m_lowerLeft, m_upperRight;
};

// What the application may override for planes. The defaults do nothing and answer false, so a
// hook needs to override only what it cares about.
class KWTG_API KWxCOGWorkplaneNode::Extra
    : public HookChain<KWxCOGWorkplaneNode::Extra, KWxCOGWorkplaneNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(KWxCOGWorkplaneNode*) {}
};

class KWTG_API KWxCOGWorkpointNode : public COGWorkNode {
  RSE_CLASS(KWxCOGWorkpointNode)
 public:
  class Extra;

  explicit KWxCOGWorkpointNode(RSeRef<KWxCOGNode> cog);
  explicit KWxCOGWorkpointNode(const RSeStream* stream) : COGWorkNode(stream) {}

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void OnTranslateAttributes(TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) override;

 protected:
  // Also marks the node as built, which the static builder of the planes cannot do, having no
  // node.
  void BuildDisplayList(RSeRef<TGxDisplayList> list);

 private:
  static HookHead<Extra> c_pExtra;

  void Build(TGxSceneContext*) override { BuildDisplayList(m_displayList); }
};

// The counterpart for points, with a chain of its own, so a hook for planes hears nothing of
// points.
class KWTG_API KWxCOGWorkpointNode::Extra
    : public HookChain<KWxCOGWorkpointNode::Extra, KWxCOGWorkpointNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(KWxCOGWorkpointNode*) {}
};
