#pragma once

#include "host/scene/nodes/TGxSceneContext.h"

class RSeSegment;
class TGxCompiledSceneNode;

// What nodes count and are told during one walk that renders.
struct TGxRenderStatistics {
  enum EFlags : std::uint32_t {
    DrawAttributeIsParts = 0x2,  // the draw attribute in force counts as the part's own
    IgnoresOverrides = 0x4,      // body nodes do not hand over to their override nodes
    WantsDrawHints = 0x8,        // nodes are asked for their draw hints
    CannotDrawShaded = 0x20,     // the draw target cannot
    HostOnly = 0x40,
    IsModelSpaceSheet = 0x400,
  };

  std::uint32_t drawnBodies = 0;
  std::uint32_t flags = 0;

  void Reset() { *this = {}; }
};

// The context of nodes that draw.
class TGxRenderContext : public TGxSceneContext {
 public:
  using TGxSceneContext::TGxSceneContext;

  TGxRenderStatistics* GetStatistics() { return &m_statistics; }  // never null
  RSeSegment* Segment() const;                                    // the root node's; null on an empty path

  // Set by cached scenes only; not owned.
  TGX_BOTH(TGxCompiledSceneNode*, CompiledSceneNode, nullptr)

  virtual void BeginComponent() {}  // called first by the group of a cached component

 private:
  TGxRenderStatistics m_statistics;
};
