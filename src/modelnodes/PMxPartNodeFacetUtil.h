#pragma once

#include "framework/core/Export.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/lists/TGxDisplayListMesh.h"

#include <cstdint>
#include <vector>

class GRxMaterial;
class KWxComponentNode;
class PMxBodyNode;
class PMxPartNode;
class RSeDatabase;
class RSeSegment;

// Reads the triangles and lines that body nodes hold, in the body's frame. It never asks the faceter, so it serves
// loaded documents too. Entities are a face, an edge or a whole body. Whatever is missing gives null or nothing.
class KWTG_API PMxPartNodeFacetUtil {
 public:
  using Entity = MIxSynchronizedDualCurrency;
  using Points = std::vector<GRxPoint3f>;
  using Normals = std::vector<GRxVector3f>;
  using TexCoords = std::vector<GRxTexCoord2>;
  using Numbers = std::vector<std::uint32_t>;

  // --- Nodes --------------------------------------------------------------------------------------------------------
  static KWxComponentNode* GetComponentNode(RSeDatabase* database, bool ofMultiBodySegment);
  static PMxPartNode* GetPartNode(RSeDatabase* database, std::uint32_t);
  // Activates the component. Looks into weld beads and simulations too, and then into the multi-body segment.
  static PMxBodyNode* FindBodyNode(RSeSegment* segment, MIxBODY body, bool onlyMultiBodySegment);

  // --- Entities; all but the first append ---------------------------------------------------------------------------
  static void GetBodies(PMxPartNode* part, bool onlyNormalUse, bool onlySolids, std::vector<Entity>& bodies);
  static void GetBodyFaces(Entity& body, std::vector<Entity>& faces);
  static void GetBodyEdges(Entity& body, std::vector<Entity>& edges);
  static void GetFaceEdges(Entity& face, std::vector<Entity>& edges);

  static void GetBoundingBox(Entity body, BBox& box);
  static void GetTolerances(Entity body, std::vector<double>& tolerances);  // appends, the finest first; model units

  // --- Geometry, in place of what the vectors hold ------------------------------------------------------------------
  // The tolerance is one of GetTolerances, within a thousandth: any other gives nothing. There is a count for each face
  // (of its indices) or edge (of its points). Texture coordinates come one a point, unless no face has any.
  static void GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity);
  static void GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity,
                        TexCoords& texCoords);
  static void GetFacets(Entity& entity, double tolerance, Points& points, Normals& normals, Numbers& connectivity,
                        TexCoords& texCoords, Numbers& counts);
  static void GetBodyFacets(Entity& body, std::int32_t level, Points& points, Normals& normals, Numbers& connectivity);
  static void GetEdgeStrokes(Entity& entity, double tolerance, Points& points, Numbers& counts);
  // Of a whole body always the default set.
  static void GetTextureCoords(Entity& entity, double tolerance, std::int32_t set, TexCoords& texCoords);

  // --- Colours ------------------------------------------------------------------------------------------------------
  static const GRxMaterial* GetPartColor(PMxPartNode* part);
  // For a GRxMaterial::EColor answers its alpha; for any other number only the shininess; -1 without a material.
  static float GetPartColor(PMxPartNode* part, std::uint32_t which, float& red, float& green, float& blue);
};
