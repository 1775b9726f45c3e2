#pragma once

#include "framework/core/Hook.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/nodes/TGxRenderContext.h"
#include "host/scene/nodes/TGxSpatialDLNode.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/utility/UTxResult.h"

class RSeCloneCommander;
class RSeMetaContext;

// A node of a drawing that is tied to one model object, and whose list is filled from outside.
template <class Self, class M>
class KWTG_API ImportedNode : public TGxSpatialDLNode {
 public:
  const std::type_info& GetTypeId() const override { return typeid(Self); }

 protected:
  explicit ImportedNode(RSeRef<M> logical) : m_logical(logical) {}  // initialises nothing: the node is no Self yet
  explicit ImportedNode(const RSeStream* stream) : TGxSpatialDLNode(stream) {}

  // Has it a model object, and is the view drawing the structure of sheets?
  bool IsDue(const TGxRenderContext* context) const {
    const TGxGraphicsContext* graphics = context ? context->GraphicsContext() : nullptr;
    return m_logical.HasTarget() && graphics && graphics->IsDrawingPrintPass(PrintStructureNodes);
  }

  void InitializeUnlessLoading() {
    const RSeSegment* segment = RSe::SegmentOf(static_cast<const RSeVMeta*>(this));
    if (!segment || !segment->IsLoading()) Initialize(m_logical);
  }
  UTxResult InitializeRestored(RSeMetaContext&) {
    if (m_logical.HasTarget()) Initialize(m_logical);
    return {};
  }

  RSeRef<M> m_logical;
};
