#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxAttribute.h"
#include "host/scene/nodes/TGxCompiledAttribute.h"
#include "host/scene/view/TGxValue.h"

class KWxBodyTransparencyAttr;
class PMxPartDrawAttr;
class TGxCompileContext;
class TGxDisplayListNode;

// What decides the colours of one occurrence of a mesh or a custom body, from Compile to its drawing. The attributes
// belong to the nodes above it; those that nobody set are null.
class KWTG_API KWxCompiledMeshAttribute : public TGxCompiledPrimAttribute {
  RSE_CLASS(KWxCompiledMeshAttribute)
 public:
  KWxCompiledMeshAttribute(const TGxDLNodePrimAttrStack& stack, PMxPartDrawAttr* draw, PMxPartRoleAttr* role,
                           KWxBodyTransparencyAttr* transparency)
      : TGxCompiledPrimAttribute(stack), m_DrawAttr(draw), m_TransparencyAttr(transparency), m_RoleAttr(role) {}
  explicit KWxCompiledMeshAttribute(const RSeStream* stream) : TGxCompiledPrimAttribute(stream) {}

  // Gives the context one with the attributes in force there, and with what the node makes of them.
  static void Compile(TGxDisplayListNode& node, TGxCompileContext& context);

  TGX_GET(PMxPartDrawAttr*, DrawAttr, nullptr)
  TGX_GET(KWxBodyTransparencyAttr*, TransparencyAttr, nullptr)
  PMxPartRoleAttr* GetRoleAttr() const { return m_RoleAttr; }
  void SetRoleAttr(PMxPartRoleAttr* role) override { m_RoleAttr = role; }

 private:
  PMxPartRoleAttr* m_RoleAttr = nullptr;
};

// On the node of a mesh feature: how it is coloured, and how many facets it has.
class KWTG_API KWxMeshFeatureAttr : public TGxAttribute {
  RSE_CLASS(KWxMeshFeatureAttr)
 public:
  KWxMeshFeatureAttr(std::uint32_t flags, std::uint32_t facetNum) : m_flags(flags), m_facetNum(facetNum) {}
  explicit KWxMeshFeatureAttr(const RSeStream* stream) : TGxAttribute(stream) {}

  std::uint32_t GetFlags() const { return m_flags; }
  void SetFlag(std::uint32_t bits) { m_flags |= bits; }
  void UnsetFlag(std::uint32_t bits) { m_flags &= ~bits; }
  bool IsFlagOn(std::uint32_t bits) const { return m_flags & bits; }
  void ClearFlags() { m_flags = 0; }

  // Coloured as a whole, not facet by facet.
  bool IsAsMeshFeature() const { return IsFlagOn(c_asMeshFeature); }
  void SetAsMeshFeature(bool on) { on ? SetFlag(c_asMeshFeature) : UnsetFlag(c_asMeshFeature); }

  std::uint32_t GetFacetNum() const { return m_facetNum; }
  void SetFacetNum(std::uint32_t count) { m_facetNum = count; }

  const std::type_info& GetTypeId() const override { return typeid(KWxMeshFeatureAttr); }

 private:
  static constexpr std::uint32_t c_asMeshFeature = 0x10;

  std::uint32_t m_flags = 0;
  std::uint32_t m_facetNum = 0;
};
