#pragma once

#include "bodydl/solid/TGxBodyDisplayList.h"
#include "framework/core/Hook.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxPrimitiveAttr.h"
#include "host/scene/view/TGxValue.h"

#include <vector>

class FWxRenderingStyle;
class RDxNode;
class TGxCustomBodyRef;
class TGxSceneSliceCapAttr;

// Shows a body of the modeller that a client hands over, or some of its faces, outside the bodies of the part. The body
// belongs to a TGxCustomBodyRef that several nodes may share, and goes with the last of them. No setter tells the
// scene: whoever changes a node that is shown invalidates it.
class KWTG_API TGxCustomBodyNode : public TGxSceneNode {
  RSE_CLASS(TGxCustomBodyNode)
 public:
  class Extra;

  TGxCustomBodyNode(const MIxBODY& body, std::uint32_t nodeId);
  TGxCustomBodyNode(const std::vector<MIxFACE>& faces, std::uint32_t nodeId);  // takes the body of the first
  explicit TGxCustomBodyNode(TGxCustomBodyRef* reference);
  TGxCustomBodyNode(TGxCustomBodyRef* reference, const std::vector<MIxFACE>& faces);
  explicit TGxCustomBodyNode(const RSeStream* stream) : TGxSceneNode(stream), m_bodyDL(stream) {}
  ~TGxCustomBodyNode() override;

  // --- What it shows ------------------------------------------------------------------------------------------------
  MIxBODY GetBody() const;
  RSeRef<TGxCustomBodyRef> GetBodyRef() const { return m_reference; }  // empty for a node of no faces
  TGxBodyDisplayList* GetBodyDL() { return &m_bodyDL; }
  void GetFaces(std::vector<TGxBodyDLEntity*>& faces);  // appends, as the next two
  void GetEdges(std::vector<TGxBodyDLEntity*>& edges);
  void GetVertices(std::vector<TGxBodyDLEntity*>& vertices);

  // --- Looks --------------------------------------------------------------------------------------------------------
  void SetRenderStyle(RSeRef<FWxRenderingStyle> style) { m_style = style; }  // holds over the name; not stored
  void SetRenderStyleName(const WString& name) { m_styleName = name; }       // among the document's
  TGX_GET(bool, DisplaySilhouettes, false)
  TGX_GET(bool, AllowSlicing, false)  // otherwise only a section of priority 2000 cuts it
  TGX_GET(bool, TransparentInInactiveMode, false)

  // Of a BodyGroup, or 7 for the whole list.
  SmartPtr<TGxPrimAttrStack> GetAttributes(std::int32_t aspect, bool create) {
    return m_bodyDL.GetAttributes(aspect, create);
  }
  SmartPtr<TGxPrimAttrStack> GetEntityAttributes(const MIxENTITY& entity, bool create) {
    return m_bodyDL.GetAttributes(entity, create);
  }
  SmartPtr<TGxPrimitiveAttr> FindAttribute(std::int32_t aspect, TGxPrimitiveAttrType::EPrimitiveAttrType type);

  // --- What may be picked: nothing until it is said -----------------------------------------------------------------
  bool GetSelectable();
  void SetSelectable(bool selectable);
  bool GetChildrenAreSelectable();
  void SetChildrenAreSelectable(bool selectable);  // and says so of each entity
  bool GetChildSelectable(TGxBodyDLEntity* entity);
  void SetChildSelectable(TGxBodyDLEntity* entity, bool selectable);

  // Free for the client; not stored.
  void SetPrivateFlags(std::uint32_t bits, bool on) {
    m_privateFlags = on ? m_privateFlags | bits : m_privateFlags & ~bits;
  }
  bool IsPrivateFlagsOn(std::uint32_t bits) const { return (m_privateFlags & bits) == bits; }

  // --- As a scene node (drawing: TGxCustomBodyNodeRender.cpp) -------------------------------------------------------
  void Compile(TGxCompileContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;

  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  void InitializeNodeId();  // a node without one takes that of its reference
  ENodeType NodeType() const override { return CustomBody; }
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;

  virtual void PopulateBodyDL(const MIxBODY& body);
  void PopulateBodyDLFromFaces(const std::vector<MIxFACE>& faces);

 private:
  static HookHead<Extra> c_pCustomBodyGraphicsExtra;
  static constexpr std::int32_t c_wholeList = 7;

  void Share(TGxCustomBodyRef* reference);
  void ShowBothSides();

  FWxRenderingStyle* RenderStyle() const;  // null without
  std::int32_t DrawMask(const TGxGraphicsContext& view) const;
  bool DrawIntoOpenList(TGxRealizationContext& context);  // true when that suits other places too
  void Draw(TGxRenderContext& render, TGxSceneSliceCapAttr* section, TGxRealizationContext* realization);
  void ColorSharedDrawing(TGxRealizationContext& context) const;

  void BeforeSave(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(TGxCustomBodyNode* source, RSeCloneCommander* commander);

  RSeRef<TGxCustomBodyRef> m_reference;
  bool m_isCounted = false;  // by the reference; not yet while the node is being loaded or copied
  WString m_styleName;
  RSeRef<FWxRenderingStyle> m_style;
  TGxBodyDisplayList m_bodyDL;
  std::uint32_t m_nodeId = 0;
  std::uint32_t m_privateFlags = 0;
};

class KWTG_API TGxCustomBodyNode::Extra
    : public HookChain<TGxCustomBodyNode::Extra, TGxCustomBodyNode::c_pCustomBodyGraphicsExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void Select(TGxCustomBodyNode*, TGxSelectionContextBase*) {}
  virtual bool SetVisibility(TGxCustomBodyNode*, RDxNode*, bool /*visible*/) { return true; }  // the application's own
};
