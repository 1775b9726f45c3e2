#pragma once

#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneNode.h"

#include <functional>
#include <memory>

class TGxRetainedSceneNode;

// One occurrence of a node, taken out of its tree with what held there: what retained scenes are made of. Never stored.
class TGxCompiledSceneNode : public TGxSceneNode {
  RSE_CLASS(TGxCompiledSceneNode)
 public:
  // The attributes may be null; transform and box are in world space.
  TGxCompiledSceneNode(RSeRef<TGxSceneNode> node, SmartPtr<TGxAttributeStack> attributes, const OlGeMatrix3d& transform,
                       const BBox& box, bool = false);
  explicit TGxCompiledSceneNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  RSeRef<TGxSceneNode> SceneNode() const { return m_node; }
  const OlGeMatrix3d& GetTransform() const { return m_transform; }
  void SetTransform(const OlGeMatrix3d& transform) { m_transform = transform; }
  BBox BoundingBox(TGxSceneContext* = nullptr) override { return m_box; }
  void SetBoundingBox(const BBox& box) { m_box = box; }

  // What the graphics system keeps of the occurrence; goes with this node. Null while the system retains nothing.
  TGxRetainedSceneNode* GetRetainedSceneNode() const { return m_retained.get(); }
  static std::function<std::shared_ptr<TGxRetainedSceneNode>()> s_makeRetainedNode;  // for each new one; may be empty

  // What nodes note of the occurrence while they are asked.
  enum ERecordFlags : std::uint32_t { OverrideRealized = 0x4, OverrideIsOfOccurrence = 0x10 };
  std::uint32_t* RecordFlags() { return &m_record; }

 private:
  RSeRef<TGxSceneNode> m_node;
  OlGeMatrix3d m_transform;
  BBox m_box;
  std::uint32_t m_record = 0;
  std::shared_ptr<TGxRetainedSceneNode> m_retained;
};
