/*
 * Hands out places side by side for glyphs on the same geometry, with a separate running offset
 * for each occurrence and piece of geometry.
 */
#include "modelnodes/glyphs/AMxRelationshipsManager.h"

static double TakeRoom(double& offset, bool narrow) {
  constexpr double c_gap = 0.2;
  // A new map entry starts at 0. Requests for narrow, wide, narrow answer 0, 1.2 and 3.4, leaving
  // 4.6 for the next.
  return std::exchange(offset, offset + ((narrow ? 1 : 2) + c_gap));
}

double AMxRelationshipsManager::GetXGeometryOffset(const RDxPassiveOccPath& occurrence, const MIxDualCurrency& entity,
                                                   bool narrow) {
  return TakeRoom(m_modeler[occurrence][entity], narrow);
}

double AMxRelationshipsManager::GetRGeometryOffset(const RDxPassiveOccPath& occurrence, std::uint32_t id, bool narrow) {
  return TakeRoom(m_reference[occurrence][id], narrow);
}

double AMxRelationshipsManager::GetOrlaGeometryOffset(const RDxPassiveOccPath& occurrence, std::uint32_t id,
                                                      const RDxOrlaGeomPath& path, bool narrow) {
  return TakeRoom(m_orla[occurrence][{id, path}], narrow);
}
