#pragma once

#include "host/runtime/SmartPtr.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"

class CStringArray;
class PMxPartRoleAttr;
class TGxRenderContext;

// What a node has worked out of the attributes in force for one of its occurrences. The walk keeps it and hands it back
// at each draw, until something changes.
class TGxCompiledAttribute : public RSeCountedObj {
  RSE_CLASS(TGxCompiledAttribute)
 public:
  TGxCompiledAttribute() = default;
  explicit TGxCompiledAttribute(const RSeStream* stream) : RSeCountedObj(stream) {}

  virtual void Apply(TGxRenderContext*) {}
  virtual void AddToDump(CStringArray& lines);
  virtual void SetVisible(bool visible) { m_isVisible = visible; }
  virtual bool IsVisible() { return m_isVisible; }

 private:
  bool m_isVisible = true;
};

// The same as attributes for the items of the node's display list.
class TGxCompiledPrimAttribute : public TGxCompiledAttribute {
  RSE_CLASS(TGxCompiledPrimAttribute)
 public:
  explicit TGxCompiledPrimAttribute(const TGxDLNodePrimAttrStack& stack) : m_stack(stack) {}
  explicit TGxCompiledPrimAttribute(const RSeStream* stream) : TGxCompiledAttribute(stream) {}

  TGxDLNodePrimAttrStack* GetAttributeStack() { return &m_stack; }
  virtual void SetRoleAttr(PMxPartRoleAttr*) {}

 private:
  TGxDLNodePrimAttrStack m_stack;
};
