#pragma once

#include "framework/attributes/WorkFeatureAttributes.h"
#include "framework/core/Observing.h"
#include "host/framework/model/ModelObjects.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxDisplayListNode.h"
#include "modelnodes/assembly/EditTargetSource.h"

class FWxSceneDoc;

// What work features and coordinate systems share: they belong to a component, are found by an id, and stand where
// their matrix says, unless an assembly overrides that.
class KWTG_API PlacedWorkNode : public TGxDisplayListNode {
 public:
  explicit PlacedWorkNode(RSeRef<RDxComponent> component = {}) : m_component(component) {}
  explicit PlacedWorkNode(const RSeStream* stream) : TGxDisplayListNode(stream) {}

  RSeRef<RDxComponent> GetComponent() const { return m_component; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }  // for the hook; does not tell the scene

  void FillNodeScenePath(std::uint32_t id, TGxScenePath& path) override;
  std::uint32_t GetNodeId() const override { return m_nodeId; }
  void SetNodeId(std::uint32_t id) override { m_nodeId = id; }
  const OlGeMatrix3d& Matrix(TGxSceneContext* context) override;
  bool IsMatrixContextSensitive() const override { return true; }
  bool PassesVisitFilter(TGxNodeVisitFilter* filter) override;

 protected:
  RSeRef<RDxComponent> m_component;
  std::uint32_t m_nodeId = 0;
  OlGeMatrix3d m_matrix;
};

// Why a hook is asked to update its cache.
struct WorkCacheReason {
  enum EReason : std::uint32_t { Changed = 1, Appearance = 2, Saving = 3, Rebuilding = 5 };
};

// A work plane, axis or point. How it looks is up to the attribute in force for its kind and its role.
class KWTG_API WorkFeatureNode : public PlacedWorkNode, public EditTargetSource {
 public:
  using PlacedWorkNode::PlacedWorkNode;

  enum ERole : std::int32_t { OfUCS = 1, OfOrigin = 2, Ordinary = 3 };  // the secondary node type

  // The setters are for the hook and do not tell the scene.
  bool IsBaseGeometry() const { return m_isBaseGeometry; }  // of the origin
  void SetBaseGeometry(bool is) { m_isBaseGeometry = is; }
  bool IsUCSGeometry() const { return m_isUCSGeometry; }
  void SetUCSGeometry(bool is) { m_isUCSGeometry = is; }
  bool GetVisibilityCache() const { return m_visibilityCache; }
  void SetVisibilityCache(bool visible) { m_visibilityCache = visible; }

  void Render(TGxRenderContext* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;  // empty without a view
  bool Has2DComponent() const override;
  bool IsVisible(TGxSceneContext* context) override;
  void RealizeNode(TGxRealizationContext* context) override;
  std::int32_t SecondaryNodeType() const override {
    return m_isUCSGeometry ? OfUCS : m_isBaseGeometry ? OfOrigin : Ordinary;
  }

  // The one that rules how the node looks; null without.
  virtual WorkFeatureAttribute* AttributeIn(TGxAttributeStack* stack) = 0;

  // That of a node, live or cached, whose kind has this plain class.
  template <class Attribute>
  static Attribute* FindForRole(const TGxSceneNode& node, TGxAttributeStack* stack) {
    using Variants = WorkFeatureVariants<Attribute>;
    switch (stack ? node.SecondaryNodeType() : 0) {
      case OfUCS:
        return stack->Find<typename Variants::OfUCS>().get();
      case OfOrigin:
        return stack->Find<typename Variants::OfOrigin>().get();
      case Ordinary:
        return stack->Find<Attribute>().get();
      default:
        return nullptr;
    }
  }

 protected:
  static std::int32_t PlainChange(std::int32_t code) { return code == ConstructionSurfaces ? Appearance : code; }
  static void ColorLines(TGxDLNodePrimAttrStack& stack, const GRxColor& color);
  static void StyleLines(TGxDLNodePrimAttrStack& stack, const GRxLineStyle& style);  // a solid one changes nothing
  void DumpNode(RSeDumpAttrs& attrs);
  void DumpFlags(RSeDumpAttrs& attrs) const;

  bool m_visibilityCache = false;
  bool m_isBaseGeometry = false;
  bool m_isUCSGeometry = false;
};
