#pragma once

#include "framework/core/Export.h"
#include "host/geometry/OlGeMatrix3d.h"
#include "host/scene/nodes/TGxSceneNode.h"

class RSeMetaContext;
class UTxResult;

// Says where the sketch plane of a body set lies, and shows nothing. Those of the first version are deleted when their
// document is loaded.
class KWTG_API MBxSketchPlaneNode : public TGxSceneNode {
  RSE_CLASS(MBxSketchPlaneNode)
 public:
  MBxSketchPlaneNode(RSeRef<RSeIDed> model, const OlGeMatrix3d& placement) : m_model(model), m_placement(placement) {}
  explicit MBxSketchPlaneNode(const RSeStream* stream) : TGxSceneNode(stream) {}

  void Render(TGxRenderContext*) override {}
  void Select(TGxSelectionContextBase*) override {}
  BBox BoundingBox(TGxSceneContext*) override { return {}; }
  BBox BoundingBoxViewDependent(TGxSceneContext*) override { return {}; }
  void Invalidate(bool, std::int32_t) override {}
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_placement; }
  const std::type_info& GetTypeId() const override { return typeid(MBxSketchPlaneNode); }

 private:
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RSeIDed> m_model;
  OlGeMatrix3d m_placement;
  bool m_storedFlag = false;  // documents have it; nothing reads it
};
