#pragma once

#include "host/scene/nodes/TGxCompileContext.h"
#include "host/scene/nodes/TGxVisitor.h"

#include <vector>

class TGxOccurrenceTree;
class TGxSpatialDBBridge;

// The occurrences of a scene in the order of the tree, for retained drawing.
class TGxOccurrenceList : public RSeCountedObj {
  RSE_CLASS(TGxOccurrenceList)
 public:
  TGxOccurrenceList() = default;
  explicit TGxOccurrenceList(const RSeStream* stream) : RSeCountedObj(stream) {}

  void Add(const TGxScenePath& occurrence) { m_occurrences.push_back(occurrence); }
  const std::vector<TGxScenePath>& Occurrences() const { return m_occurrences; }

  RSeRef<TGxOccurrenceTree> GetTree() const { return m_tree; }  // that it belongs to
  void SetTree(RSeRef<TGxOccurrenceTree> tree) { m_tree = tree; }

 private:
  std::vector<TGxScenePath> m_occurrences;
  RSeRef<TGxOccurrenceTree> m_tree;
};

// A scene compiled for retained drawing by itself, within an outer one where there is one.
class TGxOccurrenceTree : public RSeIDed {
  RSE_CLASS(TGxOccurrenceTree)
 public:
  explicit TGxOccurrenceTree(RSeRef<TGxOccurrenceTree> outer) : m_outer(outer) {}
  explicit TGxOccurrenceTree(const RSeStream* stream) : RSeIDed(stream) {}

  RSeRef<TGxOccurrenceTree> GetOuter() const { return m_outer; }

  TGxSpatialDBBridge* GetSpatialDBBridge() const { return m_bridge; }  // null: no retained drawing; not owned
  void SetSpatialDBBridge(TGxSpatialDBBridge* bridge) { m_bridge = bridge; }
  SmartPtr<TGxOccurrenceList> NodeList() const { return m_nodeList; }
  void NodeList(SmartPtr<TGxOccurrenceList> list) { m_nodeList = std::move(list); }

 private:
  RSeRef<TGxOccurrenceTree> m_outer;
  TGxSpatialDBBridge* m_bridge = nullptr;
  SmartPtr<TGxOccurrenceList> m_nodeList;
};

// Compiles into a list of its own, placed in the given segment.
class TGxCompileBuildContext : public TGxCompileContext {
 public:
  TGxCompileBuildContext(TGxGraphicsContext* graphicsContext, RSeSegment* segment);
  SmartPtr<TGxOccurrenceList> NodeList() const { return m_nodeList; }

 private:
  SmartPtr<TGxOccurrenceList> m_nodeList;
};

class TGxCompileVisitor : public TGxVisitor {
 public:
  explicit TGxCompileVisitor(TGxCompileBuildContext* context) : m_context(context) {}

  TGxSceneContext* Context() override { return m_context; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override;
  std::int32_t VisitorType() override { return Compiling; }

 private:
  TGxCompileBuildContext* m_context;
};
