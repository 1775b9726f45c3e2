#pragma once

#include "framework/core/Export.h"
#include "host/framework/model/RDxOrlaGeomPath.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <map>
#include <utility>

// Spreads the glyphs that stand on one piece of geometry. Each request answers where the next glyph goes, in widths of
// a picture from 0 on, and makes room for it: for one picture if it is `narrow`, else for two.
class KWTG_API AMxRelationshipsManager {
 public:
  double GetXGeometryOffset(const RDxPassiveOccPath& occurrence, const MIxDualCurrency& entity, bool narrow);
  double GetRGeometryOffset(const RDxPassiveOccPath& occurrence, std::uint32_t id, bool narrow);
  double GetOrlaGeometryOffset(const RDxPassiveOccPath& occurrence, std::uint32_t id, const RDxOrlaGeomPath& path,
                               bool narrow);
  void ResetStatus() { *this = {}; }

 private:
  template <class Geometry>
  using Offsets = std::map<RDxPassiveOccPath, std::map<Geometry, double>>;

  Offsets<MIxDualCurrency> m_modeler;
  Offsets<std::uint32_t> m_reference;
  Offsets<std::pair<std::uint32_t, RDxOrlaGeomPath>> m_orla;
};
