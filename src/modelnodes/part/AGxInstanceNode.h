#pragma once

#include "framework/core/Export.h"
#include "framework/core/Hook.h"
#include "framework/core/Observing.h"
#include "host/scene/nodes/TGxInstanceNode.h"

#include <vector>

class AGxMultiBodyNode;
class EExCollector;
class PMxPartNode;

// Places a group of multi-body nodes in the scene of a part. It starts hidden by its AGxVisibilityAttr, which is for
// the application to switch: SetVisible is a second switch beside it.
class KWTG_API AGxInstanceNode : public Observing<AGxInstanceNode, TGxInstanceNode> {
  RSE_CLASS(AGxInstanceNode)
 public:
  class Extra;

  AGxInstanceNode(RSeRef<PMxPartNode> part, RSeRef<TGxSceneNode> group, RSeRef<EExCollector> collector);
  explicit AGxInstanceNode(const RSeStream* stream) : Observing(stream) {}
  AGxInstanceNode(const AGxInstanceNode&) = default;
  AGxInstanceNode& operator=(const AGxInstanceNode&) = default;
  ~AGxInstanceNode() override;

  RSeRef<TGxSceneNode> GetEERootNode() const { return InstancedNode(); }
  RSeRef<AGxMultiBodyNode> GetMultiBodyNode() const;                           // the first; empty without
  void GetMultiBodyNodes(std::vector<RSeRef<AGxMultiBodyNode>>& nodes) const;  // in place of what it holds, as the next
  void GetCollectors(std::vector<RSeRef<EExCollector>>& collectors) const;

  bool IsVisible(TGxSceneContext*) override { return TestSceneFlag(c_isVisible); }
  void SetVisible(bool visible) { SetSceneFlag(c_isVisible, visible); }  // whoever calls tells the scene

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  const std::type_info& GetTypeId() const override { return typeid(AGxInstanceNode); }
  bool IsUFRxInstancing() const override { return false; }
  UFRxInstance* GetUFRxInstance() const override { return nullptr; }
  RSeRef<RSeIDed> GetLaterObjectForUFRxMigration() override { return {}; }

 private:
  friend Observing;
  static HookHead<Extra> c_pExtra;
  static constexpr std::uint32_t c_isVisible = 0x4, c_alwaysSet = 0x8;  // scene flags; documents have the second

  RSeRef<EExCollector> Model() const { return m_collector; }

  RSeRef<PMxPartNode> m_partNode;
  RSeRef<EExCollector> m_collector;
};

class KWTG_API AGxInstanceNode::Extra : public HookChain<AGxInstanceNode::Extra, AGxInstanceNode::c_pExtra> {
 public:
  virtual bool IsTessaly() const { return false; }
  virtual void OnInitialize(AGxInstanceNode*) {}
  virtual void OnTerminate(AGxInstanceNode*) {}
  virtual bool OnEvent(AGxInstanceNode*, const RSeEvent*) { return false; }
  virtual void Erased(AGxInstanceNode*, void*) {}
};
