#pragma once

#include "cachedgraphics/scene/KWxCachedGraphicsComponentNode.h"

// One occurrence of a part, or of a local component, in a cached scene. Its children are its leaves.
class KWTG_API PMxCachedGraphicsPartNode : public KWxCachedGraphicsComponentNode {
  RSE_CLASS(PMxCachedGraphicsPartNode)
 public:
  PMxCachedGraphicsPartNode() = default;
  explicit PMxCachedGraphicsPartNode(std::uint32_t options) : KWxCachedGraphicsComponentNode(options) {}

  RSeRef<PMxBodyNode> GetOverrideBody(std::uint32_t bodyId) const;  // empty without one
  void SetOverrideBodyMap(const OverrideBodyMap& bodies) { m_overrideBodies = bodies; }
  bool HasBodyVisColorOverride() const { return TestSceneFlag(c_hasBodyVisColorOverride); }
  void SetHasBodyVisColorOverride(bool has) { SetSceneFlag(c_hasBodyVisColorOverride, has); }
  bool ReApplyBodyDesignViewModifiers(FWxSceneDoc* document, const RDxPassiveOccPath& path);

  // Whatever the arguments, destroys all leaves, so that they are made again. Nothing without a bridge.
  void Invalidate(bool deep, std::int32_t code) override;
  void InvalidateLWRefs() override;
  bool Update(bool full) override;
  bool IsApplyDV() override { return m_appliesDesignView; }
  void SetApplyDV(bool apply) override { m_appliesDesignView = apply; }
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

 private:
  static constexpr std::uint32_t c_hasBodyVisColorOverride = 0x4;

  static bool InvalidateLWRefsIn(TGxGroupNode& group);

  OverrideBodyMap m_overrideBodies;
  bool m_appliesDesignView = true;
};
