#pragma once

#include "host/graphics/targets/GRxStateTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/scene/nodes/TGxScenePath.h"
#include "host/scene/retained/TGxCacheItems.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <vector>

class KWxComponentNode;
class PMxBodyNode;

// The leaves of one component, with keys that are to follow the key of its occurrence.
using ComponentLeaves = std::vector<TGxCacheItem>;

// Has the live nodes of components draw for a cache. Left out is what no cached node can stand for: annotations, point
// clouds, pictures, glyphs.
class LeafRecorder {
 public:
  // Of a body's triangles, as a share of its diagonal. The finest level that parts store will do, so none is faceted.
  static constexpr double c_tolerance = 0.001;

  LeafRecorder();

  ComponentLeaves LeavesOf(KWxComponentNode& component);
  // The leaf of a part's body that an assembly replaces; null when the part has no such body.
  std::shared_ptr<const TGxCacheLeaf> LeafOf(KWxComponentNode& part, std::uint32_t bodyId, PMxBodyNode& replacing);

 private:
  struct Place {  // where the walk stands
    TGxScenePath path;
    TGxCacheLeaf leaf;  // with the ids of the groups above
    WString inSketch;
  };
  struct Target : GRxStateTarget {
    using GRxStateTarget::GRxStateTarget;
    void Emit(const GRxPrimitive&, const View&, const OlGeMatrix3d*) override {}
  };

  void Visit(Place place, TGxSceneNode& node, ComponentLeaves& leaves);
  void VisitBlocks(const Place& sketch, ComponentLeaves& leaves);
  std::shared_ptr<const TGxCacheLeaf> Record(const Place& place);
  bool LetsClicksThrough(const TGxScenePath& path);

  GRxDisplay m_display{{0, 0, 1000, 1000}};
  Target m_target{&m_display};
  TGxGraphicsContext m_view{&m_target};
};
