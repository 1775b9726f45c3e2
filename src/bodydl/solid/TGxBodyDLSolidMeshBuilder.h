#pragma once

#include "bodydl/solid/BodyEdgeBends.h"
#include "bodydl/solid/BodyFaceMesh.h"
#include "host/geometry/BBox.h"
#include "host/modeler/bodies/MIxFACET.h"
#include "host/runtime/RSeNew.h"

#include <optional>

class TGxBodyDLBuilder;
class TGxBodyDLEntity;
class TGxDisplayListItem;
class TGxDisplayListMesh;

// Where the items of one level go, and how fine they are.
struct BodyLevelItems {
  BodyLevelItems(TGxBodyDLBuilder& builder, std::int32_t level);

  // The display list's entity, unless it has its item already; null when there is none.
  TGxBodyDLEntity* FindUnfilled(const MIxENTITY& entity) const;

  // Hangs a new item on such an entity and has the special handlers treat it.
  void Attach(TGxBodyDLEntity& entity, TGxDisplayListItem* item) const;

  TGxBodyDLBuilder* builder;
  std::int32_t level;
  RSe::Owner place;
  std::uint32_t handlers;
  bool isEnhanced;
  double tolerance, maxFacetLength;  // in model units; a length of 0 is no limit
};

// Takes the triangles of one face after the other from the modeller and makes the items of a level from them: the mesh
// of the face, and lines through the very same points for those of its edges that have none yet.
class KWTG_API TGxBodyDLSolidMeshBuilder : public mix::MixTriMesh {
 public:
  explicit TGxBodyDLSolidMeshBuilder(const BodyLevelItems& items) : m_items(items) {}

  // Refined as the faces say. Of several, their entities know whether they need texture coordinates; a single one
  // comes through the modeller's mesh manager.
  UTxResult Facet(std::span<const MIxFACE> faces);
  UTxResult Facet(const MIxFACE& face, bool needsTexture);
  mix::MIxFACET& Modeller() { return m_modeller; }

  void OnBeginFace(const MIxFACE& face) override;
  bool OnCounts(std::int32_t, std::int32_t points, std::int32_t indices) override;
  std::int32_t OnPoint(std::int32_t index, const OlGePoint3d& point, const OlGeVector3d& normal,
                       const OlGePoint2d& uv) override;
  void OnIndex(std::int32_t, std::int32_t corner, std::int32_t point) override;
  void OnEdge(const MIxEDGE& edge, std::int32_t a, std::int32_t first, std::int32_t last, std::int32_t b) override;
  void OnEndFace() override;

 private:
  void AddLine(const MIxEDGE& edge, TGxBodyDLEntity* entity);
  void FinishTexture();
  void Fill(TGxDisplayListMesh& mesh) const;

  BodyLevelItems m_items;
  mix::MIxFACET m_modeller{this};
  std::optional<bool> m_needsTextureAnyway;

  // The face at work
  MIxFACE m_face;
  TGxBodyDLEntity* m_entity = nullptr;  // null: nothing takes the mesh
  bool m_needsTexture = false, m_needsCurvatures = false;
  bool m_evaluates = false;  // inner points are worked out on the surface again
  BodyFaceMesh m_mesh;
  BBox m_uvs;
  std::vector<std::pair<GRxPoint3f, GRxVector3f>> m_announced;  // while points are worked out again: as they came
  BodyFaceBorder m_border;
  std::vector<std::uint32_t> m_path;  // the points along one edge
  std::vector<GRxPoint3f> m_line;     // and where they lie
};
