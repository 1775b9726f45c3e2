#pragma once

#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/graphics/targets/GRxLogicalContext.h"
#include "host/platform/Ole.h"

// Tells a draw target what is being drawn, for as long as it lives.
class AppliedLogicalContext {
 public:
  AppliedLogicalContext(GRxDrawTarget* target, GRxLogicalContext& context) : m_target(target), m_context(context) {
    target->ApplyLogicalContext(&context);
  }
  ~AppliedLogicalContext() { m_target->UnApplyLogicalContext(&m_context); }
  AppliedLogicalContext(const AppliedLogicalContext&) = delete;
  AppliedLogicalContext& operator=(const AppliedLogicalContext&) = delete;

 private:
  GRxDrawTarget* m_target;
  GRxLogicalContext& m_context;
};

// Answers one interface (SheetInterfaces.h) about a node, which may be null. It lies inside a logical context, so it
// counts no users.
template <class Interface, class Node>
class ContextInterface : public Interface {
 public:
  explicit ContextInterface(Node* node) : m_node(node) {}

  bool HasNode() const { return m_node != nullptr; }

  HRESULT QueryInterface(const IID& id, void** object) override {
    if (!object) return E_POINTER;
    *object = id == Interface::c_id ? static_cast<Interface*>(this) : nullptr;
    return *object ? S_OK : E_NOINTERFACE;
  }
  std::uint32_t AddRef() override { return 1; }
  std::uint32_t Release() override { return 1; }

 protected:
  ~ContextInterface() = default;

  // Writes what the function reads of the node.
  template <class T, class Read>
  HRESULT Answer(T* answer, Read read) {
    if (!answer) return E_POINTER;
    if (!m_node) return E_FAIL;
    *answer = read(*m_node);
    return S_OK;
  }

  Node* m_node;
};

// The first of these that has a node; null for none.
template <class... Interfaces>
IUnknown* FirstWithNode(Interfaces&... interfaces) {
  IUnknown* first = nullptr;
  ((first = !first && interfaces.HasNode() ? &interfaces : first), ...);
  return first;
}
