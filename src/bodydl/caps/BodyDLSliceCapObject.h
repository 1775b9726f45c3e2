#pragma once

#include "bodydl/caps/TGxBodyDLCapper.h"
#include "bodydl/engine/ListSliceCapObject.h"
#include "host/modeler/meshes/IFxMeshContext.h"

class BLxSourceMeshMap;
class BodyDLEngine;

// The faces of a body as a slicer capper sees them, with what it takes to close their cut. Lives on the stack for one
// draw.
class KWTG_API BodyDLSliceCapObject : public ListSliceCapObject {
 public:
  // The builder is null for a list that has no levels of detail, whose user brings the mesh to cut.
  BodyDLSliceCapObject(BodyDLEngine* builder, TGxDisplayList* list, TGxGraphicsContext* graphics,
                       TGxPrimAttrCtx* attributes, const BBox& box, bool isTransparent, bool drawsCapFaces)
      : ListSliceCapObject(list, graphics, attributes, box, isTransparent, drawsCapFaces), m_builder(builder) {}

  TGxBodyDLCapper& Capper() { return m_capper; }

  void SetLevel(std::int32_t level) { m_level = level; }  // -1: the case of the switch-case attribute in force
  void SetMeshContext(IFxMeshContext* service) { m_meshContext = service; }  // of the document; may be null

  // All that the list draws at the level, as one closed mesh: the cache's, made anew when that is stale. Null when
  // there are no triangles. With a map, which may be null, it is made in this thread's context from there.
  QMTxBlendrixBody* GetCapBody(BLxSourceMeshMap& cache, UTxThreading::UTxThreadMapData* threads);

  // Serves the cuts of one draw.
  class KWTG_API InterimMIMeshContext : public IFxMeshContext {
   public:
    InterimMIMeshContext() { m_context.EnableHistory(false); }
    const UTxGUID& GetInterfaceGuid() const override;
    MIxBlendrixContext* GetBlendrixContext() override { return &m_context; }

   private:
    MIxBlendrixContext m_context;
  };

 private:
  std::int32_t Level() const;

  BodyDLEngine* m_builder;
  TGxBodyDLCapper m_capper;
  IFxMeshContext* m_meshContext = nullptr;
  std::int32_t m_level = -1;
};

// This thread's own among the contexts of a document, made when there is none. Null without a map.
KWTG_API QMTxBlendrixContext* GetThreadBlendrixContext(UTxThreading::UTxThreadMapData* threads);
