#pragma once

#include "framework/core/Export.h"
#include "host/modeler/bodies/TSxENTITY.h"

#include <cstdint>
#include <memory>
#include <span>

class CWaitCursor;
class TGxDisplayListItem;
class TGxTSBodyDLBuilder;

// Turns entities of T-spline bodies into items of one level of detail and hangs them on the entities of a display list:
// a mesh for a face or a whole body, a line for an edge, a point for a vertex. Every face gets a mesh: an empty one
// when it cannot be tessellated, and the level is bogus then. Driven by a FacetingRun.
class KWTG_API TGxBodyDLTSplineFaceter {
 public:
  // The mode is handed to the modeller with every request.
  explicit TGxBodyDLTSplineFaceter(bool mode = false);
  virtual ~TGxBodyDLTSplineFaceter();
  virtual void SetBuilder(TGxTSBodyDLBuilder* builder) { m_builder = builder; }

  void SetLevel(std::int32_t level) { m_level = level; }
  std::int32_t GetLevel() const { return m_level; }

  void BeginFaceting();
  bool FacetFace(const TSxENTITY& face, bool needsTexture);  // or a body
  bool FacetFaces(std::span<const TSxFACE> faces);           // false when there are none
  bool FacetEdge(const TSxEDGE& edge);
  bool FacetVertex(const TSxVERTEX& vertex, bool isFaceted);
  void EndFaceting();

  BBox GetBoundingBox(const TSxENTITY& entity) const { return entity.get_entity_box(m_mode, false); }

 private:
  double Tolerance() const;
  void Attach(const TSxENTITY& live, TGxDisplayListItem* item, std::uint32_t handlers);

  bool m_mode;
  TGxTSBodyDLBuilder* m_builder = nullptr;
  std::int32_t m_level = -1;
  std::unique_ptr<CWaitCursor> m_busy;  // from the first face to the end
};
