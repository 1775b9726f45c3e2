#pragma once

#include "host/graphics/values/GRxColor.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

#include <utility>

class CWnd;
class GRxMaterial;
class GRxDrawTargetStack;
class GRxSliceCapObject;
class GRxSlicerCapper;
class GRxSlicerCapper1Q1H3Q;
class TGxSceneSliceCapAttr;

// Graphics that clients of the application's programming interface bring along. The collection holds what belongs to
// one feature or document, a custom node what one client made there, in groups of one display list each.

class TGxClientGraphicsCollectionNode : public TGxGroupNode {
  RSE_CLASS(TGxClientGraphicsCollectionNode)
 public:
  using TGxGroupNode::TGxGroupNode;
};

class TGxCustomGraphicsNode : public TGxGroupNode {
  RSE_CLASS(TGxCustomGraphicsNode)
 public:
  using TGxGroupNode::TGxGroupNode;

  const WString& GetClientID() const { return m_clientId; }
  void SetClientID(const WString& id) { m_clientId = id; }
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  ENodeType NodeType() const override { return CustomGraphics; }

 private:
  WString m_clientId;
  std::uint32_t m_nodeId = 0;
};

class TGxCustomGraphicsGroupDLNode : public TGxDisplayListNode {
  RSE_CLASS(TGxCustomGraphicsGroupDLNode)
 public:
  using TGxDisplayListNode::TGxDisplayListNode;

  // The frames that show the group and all below it, in each window within them. None listed: everywhere, also in
  // windows without a frame and in pictures that are for no window. Not stored.
  std::int32_t NumberOfVisibleViews() const { return static_cast<std::int32_t>(m_visibleViews.size()); }
  bool IsVisibleInView(CWnd* frame) const;
  void SetVisibleViews(std::vector<CWnd*> frames);
  // The same without telling open views. Answers the frames until then.
  std::vector<CWnd*> ExchangeVisibleViews(std::vector<CWnd*> frames) {
    return std::exchange(m_visibleViews, std::move(frames));
  }
  bool IsVisible(TGxSceneContext* context) override;

  bool GetAllowSlicing() const { return m_allowSlicing; }
  void SetAllowSlicing(bool allow) { m_allowSlicing = allow; }

  // Shown only while its owner is edited in place. Of all such nodes KWxMeshDLNode alone heeds it.
  void SetOnlyInEditContext(bool only) { m_onlyInEditContext = only; }

  static constexpr GRxColor c_capColor{0.7529f, 0.7529f, 0.7529f, 1};
  void OnRender(TGxRenderContext* context, TGxPrimAttrCtx* attributes) override;  // cut, where it allows that
  void RealizeNode(TGxRealizationContext* context) override;
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  ENodeType NodeType() const override { return CustomGraphicsGroup; }
  bool IsSlicingIgnored() const override { return !m_allowSlicing; }

 protected:
  // Hands the capper the section planes of the attribute, and draws the list cut by them, with caps where its triangles
  // close.
  void InitSlicerCapper(GRxSlicerCapper1Q1H3Q& capper, TGxSceneSliceCapAttr* attribute, TGxRenderContext* context,
                        const GRxMaterial& cap);
  void Draw(TGxRenderContext* context, TGxPrimAttrCtx* attributes, GRxSlicerCapper1Q1H3Q* capper);

  bool m_onlyInEditContext = false;

 private:
  std::vector<CWnd*> m_visibleViews;
  std::uint32_t m_nodeId = 0;
  bool m_allowSlicing = true;
};

// For graphics without a body: the object cut, with caps where the triangles that it draws close.
void DrawCutAndCapped(GRxSlicerCapper& capper, GRxSliceCapObject& object, GRxDrawTargetStack& targets);
