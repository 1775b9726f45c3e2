#pragma once

#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxAttributeStack.h"
#include "host/scene/nodes/TGxSceneContext.h"
#include "host/scene/nodes/TGxSceneNode.h"
#include "host/scene/view/TGxPrimAttrStack.h"

#include <vector>

// Attributes of nodes and of display lists: finding them, and making them where they are missing.

// The node's own attribute of exactly that class; null without.
template <class A>
SmartPtr<A> FindAttr(const TGxSceneNode& node) {
  const SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack();
  return stack ? stack->Find<A>() : nullptr;
}

// The one in force where the context stands, whichever node above has it; null without.
template <class A>
SmartPtr<A> FindAttr(const TGxSceneContext* context) {
  return context ? static_cast<A*>(context->AttributeInForce(typeid(A))) : nullptr;
}

// All of that class that count where the context stands, the outermost first.
template <class A>
std::vector<SmartPtr<A>> FindAllAttrs(const TGxSceneContext* context) {
  std::vector<SmartPtr<A>> found;
  if (const SmartPtr<TGxAttributeStack> stack = context ? context->AttributeStack() : nullptr)
    for (const SmartPtr<TGxAttribute>& attribute : *stack)
      if (attribute->GetTypeId() == typeid(A) && context->Concerns(*attribute))
        found.emplace_back(static_cast<A*>(attribute.get()));
  return found;
}

// Makes an attribute in the node's segment and puts it on the node's stack.
template <class A, class... X>
SmartPtr<A> PushAttr(TGxSceneNode& node, X&&... arguments) {
  SmartPtr<TGxAttributeStack> stack = node.GetAttributeStack();
  if (!stack) stack = RSe::New<TGxAttributeStack>(RSe::Unsaved(&node));  // until it has something to store
  const SmartPtr<A> attribute = RSe::New<A>(&node, std::forward<X>(arguments)...);
  if (!stack || !attribute) return nullptr;
  stack->Push(attribute);
  node.SetAttributeStack(stack);
  return attribute;
}

// The stack's attribute of that type (TGxPrimitiveAttrType), made from the arguments when there is none. Null when the
// type's attribute is of another class.
template <class A, class... X>
SmartPtr<A> FindOrPush(TGxPrimAttrStack& stack, std::int32_t type, X&&... arguments) {
  if (const SmartPtr<TGxPrimitiveAttr> found = stack.Find(type)) return RSe::Cast<A>(found.get());
  const SmartPtr<A> made = RSe::New<A>(&stack, std::forward<X>(arguments)...);
  stack.Push(made);
  return made;
}
