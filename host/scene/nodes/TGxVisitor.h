#pragma once

#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSceneContext.h"

#include <cstdint>
#include <vector>

class GRxDrawTarget;
class TGxGroupNode;
class TGxInstanceNode;

// What a visit leaves out.
class TGxNodeVisitFilter {
 public:
  enum EFlag : std::uint32_t { WorkGeometry = 1, Sketches = 4, CachedOccurrences = 8, Annotations = 16 };

  bool GetFilterFlag(std::uint32_t flag) const { return m_flags & flag; }
  void SetFilterFlag(std::uint32_t flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }

 private:
  std::uint32_t m_flags = 0;
};

// Does something to each node that accepts it. At each visit the node is the last one on the context's path.
class TGxVisitor {
 public:
  enum EType : std::int32_t { Rendering = 1, Bounding = 2, Compiling = 3, Marking = 4, RetainedRendering = 5 };

  virtual ~TGxVisitor() = default;
  virtual TGxSceneContext* Context() = 0;  // may be null
  virtual void Visit(RSeRef<TGxInstanceNode> node);
  virtual void Visit(RSeRef<TGxGroupNode> node);
  virtual void Visit(RSeRef<TGxSceneNode> node) = 0;  // the base has the other two end here
  virtual std::int32_t VisitorType() = 0;

  // What Accept goes by. A visitor that has no business below the node being visited leaves it unloaded.
  bool Takes(TGxSceneNode& node) const;  // without a filter every node passes
  virtual bool GoesBelow() { return true; }
  virtual void VisitBelow(const RSeRef<TGxSceneNode>& node);              // has it accept the visitor, if it is there
  void VisitAllBelow(const std::vector<RSeRef<TGxSceneNode>>& children);  // as they are now: a visit may change them

  // Not owned; null leaves out nothing.
  TGxNodeVisitFilter* VisitFilter() const { return m_filter; }
  void VisitFilter(TGxNodeVisitFilter* filter) { m_filter = filter; }

  enum ERendererState : std::int32_t { Retained = 2, RetainedFailed = 8 };
  bool RendererState(std::int32_t state) const { return m_rendererStates & state; }
  void SetRendererState(std::int32_t state, bool on) {
    m_rendererStates = on ? m_rendererStates | state : m_rendererStates & ~state;
  }

 private:
  TGxNodeVisitFilter* m_filter = nullptr;
  std::int32_t m_rendererStates = 0;
  std::vector<RSeRef<TGxSceneNode>> m_children;  // of all groups on the path
};

// Renders what is not hidden.
class TGxRenderVisitor : public TGxVisitor {
 public:
  TGxRenderVisitor(TGxRenderContext* context, GRxDrawTarget* target) : m_context(context), m_target(target) {}

  TGxRenderContext* Context() override { return m_context; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override;
  std::int32_t VisitorType() override { return Rendering; }
  bool GoesBelow() override { return !m_context->HidesAllBelow(); }

  GRxDrawTarget* DrawTarget() const { return m_target; }

 private:
  TGxRenderContext* m_context;
  GRxDrawTarget* m_target;
};

// Adds up the boxes of what is not hidden, in world space.
class TGxBoundsVisitor : public TGxVisitor {
 public:
  explicit TGxBoundsVisitor(TGxGraphicsContext* context) : m_context(context) {}

  TGxSceneContext* Context() override { return &m_context; }
  using TGxVisitor::Visit;
  void Visit(RSeRef<TGxSceneNode> node) override;
  std::int32_t VisitorType() override { return Bounding; }
  bool GoesBelow() override { return !m_context.HidesAllBelow(); }

  BBox Bounds() const { return m_bounds; }

 private:
  TGxSceneContext m_context;
  BBox m_bounds;
};

// Has a node be the last on a context's path while it lives.
class TGxVisitedNode {
 public:
  TGxVisitedNode(TGxSceneContext* context, RSeRef<TGxSceneNode> node) : m_context(context), m_node(node) {
    if (m_context) m_context->Push(m_node);
  }
  ~TGxVisitedNode() {
    if (m_context) m_context->Pop(m_node);
  }
  TGxVisitedNode(const TGxVisitedNode&) = delete;
  TGxVisitedNode& operator=(const TGxVisitedNode&) = delete;

 private:
  TGxSceneContext* m_context;
  RSeRef<TGxSceneNode> m_node;
};
