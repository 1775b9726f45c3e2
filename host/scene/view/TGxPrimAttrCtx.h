#pragma once

#include "host/scene/view/TGxPrimitiveAttr.h"
#include "host/utility/Held.h"

#include <array>
#include <utility>
#include <vector>

class GRxGeometryResourceList;
class TGxDLNodePrimAttrStack;
class TGxGraphicsContext;
class TGxInstancingStatistic;
class TGxPrimAttrStack;
struct OlGeMatrix3d;

// What is in force during a draw, a pick or a box request. Each graphics context has one; copies and fresh ones serve
// single requests.
class TGxPrimAttrCtx {
 public:
  TGxPrimAttrCtx() = default;
  explicit TGxPrimAttrCtx(TGxGraphicsContext* owner) : m_graphicsContext(owner) {}

  // The winner of that type, or null.
  TGxPrimitiveAttr* Find(std::int32_t type) const {
    const std::uint32_t winner = m_winners[type & c_typeMask];
    return winner ? m_entries[winner - 1].attribute : nullptr;
  }

  // Calls f(TGxPrimitiveAttr&) for all of that type, winners or not, the outermost first.
  template <class F>
  void ForEachOf(std::int32_t type, F f) const {
    for (const Entry& entry : m_entries)
      if (entry.type == type) f(*entry.attribute);
  }

  // What the winner among visibility and layer attributes together says; true without any.
  bool IsVisible() const;

  // Which types have come into force since the last call, each as 1 << type.
  std::uint32_t TakeTypesMet() { return std::exchange(m_typesMet, 0); }

  bool HasNodeAttributes() const { return m_nodeAttributes != nullptr; }  // some may be for single items

  // While the attributes of a list come into force: its transform. Else null.
  const OlGeMatrix3d* ItemTransform() const { return m_itemTransform; }

  // One attribute, for the context only: no draw target is touched.
  void Push(SmartPtr<TGxPrimitiveAttr> attribute);
  void Pop();

  // The context's owner, else that of the running Draw. May be null.
  TGxGraphicsContext* GraphicsContext() const { return m_graphicsContext; }
  // Names that of a Draw while the answer lives, where there is none.
  [[nodiscard]] auto BeginDraw(TGxGraphicsContext* running) {
    return Held(m_graphicsContext, m_graphicsContext ? m_graphicsContext : running);
  }

  // What keeps cached geometry while a body is drawn; null outside. Not owned.
  GRxGeometryResourceList* FaceResources() const { return m_faceResources; }
  void SetFaceResources(GRxGeometryResourceList* resources) { m_faceResources = resources; }
  GRxGeometryResourceList* EdgeResources() const { return m_edgeResources; }
  void SetEdgeResources(GRxGeometryResourceList* resources) { m_edgeResources = resources; }
  void ClearGRBodyLOD() { m_faceResources = m_edgeResources = nullptr; }

  enum EFlags : std::uint32_t { Analysis = 32 };
  void SetFlag(std::uint32_t flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
  bool TestFlag(std::uint32_t flag) const { return m_flags & flag; }

  TGxInstancingStatistic* InstancingStatistic() const { return m_instancingStatistic; }
  void SetInstancingStatistic(TGxInstancingStatistic* statistic) { m_instancingStatistic = statistic; }

  // Whatever comes into force during its life ends with it, in reverse order. Takes attributes from all sources.
  class Scope {
   public:
    Scope(TGxPrimAttrCtx& context, GRxDrawTarget* target)
        : m_context(context), m_target(target), m_depth(context.m_entries.size()), m_stacks(context.m_stacks.size()) {}
    ~Scope() {
      m_context.LeaveTo(m_depth, m_target);
      m_context.m_stacks.resize(m_stacks);
    }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

    void Apply(TGxPrimitiveAttr& attribute) { m_context.Enter(&attribute, m_target); }
    void Apply(const TGxPrimAttrStack* stack);      // null and a stack that is in force already are left out
    void ApplyNodeAttributes(const RSeIDed& item);  // those that the running node has for this item
    void ApplyItem(const RSeIDed& item, const TGxPrimAttrStack* own, const OlGeMatrix3d* transform);  // both

   private:
    TGxPrimAttrCtx& m_context;
    GRxDrawTarget* m_target;
    std::size_t m_depth, m_stacks;
  };

  // A node's attributes while it draws, picks or is bounded: those for the whole list are in force at once, the others
  // while their item is.
  class NodeScope {
   public:
    NodeScope(TGxPrimAttrCtx& context, GRxDrawTarget* target, const TGxDLNodePrimAttrStack* attributes);
    ~NodeScope() { m_context.m_nodeAttributes = m_outer; }

   private:
    TGxPrimAttrCtx& m_context;
    const TGxDLNodePrimAttrStack* m_outer;
    Scope m_scope;
  };

 private:
  friend class TGxPrimitiveAttr;
  friend class TGxPrimAttrStack;

  static constexpr std::int32_t c_typeMask = TGxPrimitiveAttrType::Count - 1;

  struct Entry {
    TGxPrimitiveAttr* attribute;
    std::uint32_t outerWinner;  // of the same type; entry numbers count from 1, 0 is none
    std::uint8_t type;
    bool draws;  // it touched the draw target
  };

  void Enter(TGxPrimitiveAttr* attribute, GRxDrawTarget* target);
  void Leave(GRxDrawTarget* target);
  void LeaveTo(std::size_t depth, GRxDrawTarget* target) {
    while (m_entries.size() > depth) Leave(target);
  }
  bool IsInForce(const TGxPrimAttrStack* stack) const;
  void EnterStack(const TGxPrimAttrStack& stack, GRxDrawTarget* target);
  void LeaveStack(const TGxPrimAttrStack& stack, GRxDrawTarget* target);

  struct StackInForce {
    const TGxPrimAttrStack* stack;
    std::size_t depth;  // how much was in force before it
  };

  std::vector<Entry> m_entries;  // strictly nested
  std::array<std::uint32_t, TGxPrimitiveAttrType::Count> m_winners{};
  std::vector<StackInForce> m_stacks;
  std::vector<SmartPtr<TGxPrimitiveAttr>> m_pushed;  // by Push, which holds what it is given
  const TGxDLNodePrimAttrStack* m_nodeAttributes = nullptr;
  TGxGraphicsContext* m_graphicsContext = nullptr;
  GRxGeometryResourceList* m_faceResources = nullptr;
  GRxGeometryResourceList* m_edgeResources = nullptr;
  TGxInstancingStatistic* m_instancingStatistic = nullptr;
  const OlGeMatrix3d* m_itemTransform = nullptr;
  std::uint32_t m_flags = 0;
  std::uint32_t m_typesMet = 0;
};
