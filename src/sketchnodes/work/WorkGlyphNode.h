#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxDisplayListNode.h"

// A node that makes its items when they are first needed, and notes that among its flags.
class KWTG_API WorkGlyphNode : public TGxDisplayListNode {
 public:
  static constexpr std::uint32_t c_built = 1;

  WorkGlyphNode() = default;
  explicit WorkGlyphNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}

  bool IsFlagOn(std::uint32_t bits) const { return m_flags & bits; }  // any of them
  void SetFlag(std::uint32_t bits) { m_flags |= bits; }
  void UnsetFlag(std::uint32_t bits) { m_flags &= ~bits; }

  const std::type_info& GetTypeId() const override { return typeid(*this); }

 protected:
  virtual void Build(TGxSceneContext* context) = 0;
  void EnsureBuilt(TGxSceneContext* context);

  // Makes it a node that the user may hide, drawn in front of the model at that depth priority.
  void StandInFront(std::int32_t depth, std::int32_t priority);
  void RenderPlane(TGxRenderContext* context);
  void ColorPlane(TGxSceneContext* context, TGxDLNodePrimAttrStack& stack, std::int32_t front, std::int32_t back);
  BBox PlacedBox(const BBox& box, TGxSceneContext* context) const;  // by the context, or else by the list

  std::uint32_t m_flags = 0;
};
