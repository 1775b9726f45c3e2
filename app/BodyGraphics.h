#pragma once

#include "host/modeler/MIxFACET.h"
#include "host/runtime/SmartPtr.h"
#include "host/scene/TGxDisplayList.h"
#include "host/scene/TGxPrimitiveAttr.h"

class TGxDisplayListMesh;

// Fills a display list from the modeller: a mesh for each face and a line for each edge.
class BodyGraphics : private mix::MixTriMesh {
 public:
  using Attributes = std::vector<SmartPtr<TGxPrimitiveAttr>>;

  explicit BodyGraphics(RSeRef<TGxDisplayList> list);

  // What the faces and edges of the next bodies are drawn with: blue and dark lines, unless set.
  BodyGraphics& Faces(Attributes attributes);
  BodyGraphics& Edges(Attributes attributes);
  BodyGraphics& Tolerance(double tolerance);  // how far triangles and lines may be from the body

  BodyGraphics& Add(const MIxBODY& body);

 private:
  void AddEdge(const MIxEDGE& edge);

  bool OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) override;
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                       const OlGePoint2d& uv) override;
  void OnIndex(std::int32_t, std::int32_t, std::int32_t point) override;
  void OnEdge(const MIxEDGE&, std::int32_t, std::int32_t, std::int32_t, std::int32_t) override {}
  void OnBeginFace(const MIxFACE&) override;
  void OnEndFace() override { m_face = nullptr; }

  RSeRef<TGxDisplayList> m_list;
  Attributes m_faceAttributes, m_edgeAttributes;
  double m_tolerance = 0.01;
  TGxDisplayListMesh* m_face = nullptr;  // at work
};
