#include "host/scene/nodes/TGxCompiledSceneNode.h"

#include "host/runtime/RSeRow.h"

#include <utility>

template <>
struct RSeRow<TGxCompiledSceneNode> {
  using Parent = TGxSceneNode;
  static constexpr UTxLiteralStr name = u"TGxCompiledSceneNode";
  static constexpr bool transient = true;
};
RSE_REGISTER(TGxCompiledSceneNode)

TGxCompiledSceneNode::TGxCompiledSceneNode(RSeRef<TGxSceneNode> node, SmartPtr<TGxAttributeStack> attributes,
                                           const OlGeMatrix3d& transform, const BBox& box, bool)
    : m_node(node), m_transform(transform), m_box(box) {
  SetAttributeStack(std::move(attributes));
}
