#pragma once

#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "framework/core/Observing.h"
#include "host/framework/model/PartObjects.h"
#include "host/runtime/RSeTransactions.h"
#include "pointcloud/base/KWxPointCloudBaseNode.h"

class OlGePlane;

// What the nodes of both engines do alike, each through its own hook. `Self` befriends it and `Observing`.
template <class Self>
class PointCloudNode : public Observing<Self, KWxPointCloudBaseNode> {
 public:
  using Observing<Self, KWxPointCloudBaseNode>::Observing;

  // Where no points show it takes no room, or views would be aimed at the box that stands for them.
  BBox BoundingBox(TGxSceneContext* context) override {
    const BBox box = Node()->BoxOfPoints(context);
    return context ? box.TransformedBy(context->NetXform()) : box;
  }
  void Invalidate(bool deep, std::int32_t code) override {
    Self::c_pExtra->RefreshData(Node(), this->m_holder);
    TGxSceneNode::Invalidate(deep, code);
  }
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return this->m_transform; }
  const std::type_info& GetTypeId() const override { return typeid(Self); }

  void SetTransform(const OlGeMatrix3d& transform) override {
    PointCloudNode::SetTransformWithoutNotifyChange(transform);
    this->NotifyChanges(TGxSceneNode::Transform);
  }
  void SetTransformWithoutNotifyChange(const OlGeMatrix3d& transform) override {
    RSeTxnMgr::Keep(this, this->m_transform, [this] { this->NotifyChanges(TGxSceneNode::Transform); });
    this->m_transform = transform;
  }

  bool IsVisible() override { return KWxUserVisibilityAttr::IsNodeUserVisible(this); }
  bool IsVisible(TGxSceneContext*) override { return true; }  // the walk heeds the attribute by itself
  virtual bool CanDraw() { return true; }

  RSeRef<RDxPointCloudHolder> Model() const { return this->m_holder; }

 protected:
  void CleanFilter() override { Self::c_pExtra->CleanFilter(Node()); }

  // The first steps of a node that stands for a holder; the hook names its file.
  void MeetHolder() {
    this->PushVisibilityAttr();
    Self::c_pExtra->CtorInit(Node(), this->m_holder);
  }

  // Before the source is used. The hook may find the file elsewhere, and set its name.
  void RefreshIfMissing() {
    if (!this->DoesSourceExist()) Self::c_pExtra->RefreshData(Node(), this->m_holder);
  }

  // Whether a selection of the node is about this occurrence of it.
  static bool IsSelectedAt(const TGxScenePath& path) { return path.Size() <= 1 || Self::c_pExtra->IsSelected(path); }

  // What the pick asks of this node, as bits of EPointCloudFilterType; 0: nothing.
  std::uint32_t WantedBy(TGxSelectionContextBase* pick) {
    return pick && Self::c_pExtra->IsQualify(Node(), pick) ? Self::c_pExtra->GetFilterTypes(pick) : 0;
  }
  void ReportPoint(TGxSelectionContextBase* pick, const OlGePoint3d& point) {
    this->SelectedPt(point);
    Self::c_pExtra->SelectPoint(Node(), pick, point, point);
  }

 private:
  Self* Node() { return static_cast<Self*>(this); }
};

// The operations with which the hooks of both nodes begin. Places are in the node's local frame.
template <class Node, class Extra, HookHead<Extra>& Head>
class PointCloudHook : public HookChain<Extra, Head> {
 public:
  virtual void OnInitialize(Node*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(Node*, RSeRef<RSeIDed>) {}
  virtual bool OnEvent(Node*, const RSeEvent*) { return false; }
  virtual void Erased(Node*, void*) {}
  virtual bool IsTessaly() const { return false; }
  virtual void SetSelector(Node*) {}
  virtual void SetVisibility(Node* node, bool visible) {
    if (!node || visible == node->IsVisible() || !node->GetAttributeStack()) return;
    KWxUserVisibilityAttr::ShowNode(*node, visible);
  }
  virtual void CtorInit(Node*, RSeRef<RSeIDed> /*holder*/) {}

  // What a pick found. The extent of a plane is in the plane's own coordinates.
  virtual void SelectWhole(Node*, TGxSelectionContextBase*) {}
  virtual void SelectPlane(Node*, TGxSelectionContextBase*, const OlGePlane&, const OlGePoint3d&,
                           const BBox& /*extent*/) {}
  virtual void SelectPoint(Node*, TGxSelectionContextBase*, const OlGePoint3d&, const OlGePoint3d&) {}

  // When the source file is found missing, and at each invalidation.
  virtual void RefreshData(Node*, RSeRef<RSeIDed> /*holder*/) {}
  virtual bool IsQualify(Node*, TGxSelectionContextBase*) { return false; }  // takes part in the pick
};
