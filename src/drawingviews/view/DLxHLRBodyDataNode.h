#pragma once

#include "framework/core/Export.h"
#include "host/scene/nodes/TGxGroupNode.h"

class DLxBodyDisplayList;
class DLxHLRViewNode;
class DLxViewInstance;
class PMxBodyNode;

// Stands on the path while a body of a drawing view is drawn or picked: it places the body, and leads from a hit to the
// body and its view. Owned by the body's display list; never stored.
class KWTG_API DLxHLRBodyDataNode : public TGxGroupNode {
  RSE_CLASS(DLxHLRBodyDataNode)
 public:
  DLxHLRBodyDataNode(RSeRef<DLxBodyDisplayList> list, const OlGeMatrix3d& transform)
      : m_bodyDisplayList(list), m_transform(transform) {}
  explicit DLxHLRBodyDataNode(const OlGeMatrix3d& transform) : m_transform(transform) {}

  RSeRef<DLxBodyDisplayList> GetBodyDisplayList() const { return m_bodyDisplayList; }

  // All empty without the list.
  RSeRef<DLxHLRViewNode> GetHLRViewNode() const;
  RSeRef<DLxViewInstance> GetViewInstance() const;
  RSeRef<TGxGroupNode> GetModelRoot() const;
  RSeRef<PMxBodyNode> GetPMxBodyNode() const;
  RSeRef<TGxSceneNode> GetTessellation() const;

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_transform; }
  const std::type_info& GetTypeId() const override { return typeid(DLxHLRBodyDataNode); }

 private:
  RSeRef<DLxBodyDisplayList> m_bodyDisplayList;
  OlGeMatrix3d m_transform;
};
