#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeAuxData.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

// What a graphics cache knows of occurrences besides their graphics.
namespace CGx {

// The rows of an OlGeMatrix3d; the identity by default. Compared exactly.
struct Matrix {
  Matrix() = default;
  Matrix(const double (&from)[4][4]);
  explicit Matrix(const OlGeMatrix3d& matrix);

  void CopyTo(double (&to)[4][4]) const;
  OlGeMatrix3d ToMatrix3d() const;
  bool operator==(const Matrix&) const = default;

  double rows[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

struct InstanceType {
  enum Enum : std::uint32_t {
    Component = 1,
    Instance = 2,
    Pattern = 4,
    WeldBead = 8,
    Suppressed = 16,
    WorkPlane = 32,
    WorkAxis = 64,
    WorkPoint = 128,
    Sketch = 256,
    HiddenByUser = 2048,
  };
};

// Another place for an occurrence (of kind Instance), or else for its child of that kind and id.
struct NodeData {
  bool flag = false;
  std::uint32_t kind = 0;
  std::uint32_t nodeId = 0;
  Matrix matrix = {};

  bool operator==(const NodeData&) const = default;
};

struct SketchBundle {
  Matrix matrix = {};
  std::uint32_t nodeId = 0;

  bool operator==(const SketchBundle&) const = default;
};

// Of one occurrence. A value; copies share the auxiliary data.
class CacheMetaDatum {
 public:
  using PatternPath = std::vector<std::uint32_t>;  // pairs of pattern id and element id, the outermost first
  using SketchInstanceMap = std::map<UFRxPassiveOccPath, SketchBundle>;  // paths alternate sketch and rigid set
  using BodyOverrideMap = std::multimap<UFRxPassiveOccPath, std::uint32_t>;
  using PositionOverrideMap = std::multimap<UFRxPassiveOccPath, NodeData>;

  void ClearFlags() { m_flags = 0; }
  void SetFlag(std::uint32_t flags) { m_flags |= flags; }  // InstanceType
  std::uint32_t GetFlags() const { return m_flags; }
  bool IsFlagOn(std::uint32_t flag) const { return m_flags & flag; }

  void SetTransform(const Matrix& transform) { m_transform = transform; }
  const Matrix& GetTransform() const { return m_transform; }

  void PushPatternPath(std::uint32_t id) { m_patternPath.push_back(id); }
  void PopPatternPath() {
    if (!m_patternPath.empty()) m_patternPath.pop_back();
  }
  const PatternPath& GetPatternPath() const { return m_patternPath; }
  void PushSuppressedPatternPaths(const PatternPath& path) { m_suppressedPatternPaths.push_back(path); }
  void GetSuppressedPatternPaths(std::vector<PatternPath>& paths) const { paths = m_suppressedPatternPaths; }

  void PushSketchInstance(const UFRxPassiveOccPath& path, const Matrix& matrix, std::uint32_t nodeId) {
    m_sketchInstances[path] = {matrix, nodeId};
  }
  const SketchInstanceMap& SketchInstances() const { return m_sketchInstances; }

  void SetBodyOverrideMap(const BodyOverrideMap& overrides) { m_bodyOverrides = overrides; }
  const BodyOverrideMap& GetBodyOverrideMap() const { return m_bodyOverrides; }
  void SetPositionOverrideMap(const PositionOverrideMap& overrides) { m_positionOverrides = overrides; }
  const PositionOverrideMap& GetPositionOverrideMap() const { return m_positionOverrides; }

  // May be null. Never stored.
  RSeAuxDataPtr GetObAuxData(bool) const { return m_auxData; }
  void SetObAuxData(RSeAuxDataPtr data) { m_auxData = std::move(data); }

  bool operator==(const CacheMetaDatum&) const = default;

 private:
  std::uint32_t m_flags = 0;
  Matrix m_transform;
  PatternPath m_patternPath;
  std::vector<PatternPath> m_suppressedPatternPaths;
  SketchInstanceMap m_sketchInstances;
  BodyOverrideMap m_bodyOverrides;
  PositionOverrideMap m_positionOverrides;
  RSeAuxDataPtr m_auxData;
};

using CacheMetaDataMap = std::map<UFRxPassiveOccPath, std::shared_ptr<CacheMetaDatum>>;

class CacheMetaDataSource {
 public:
  virtual ~CacheMetaDataSource() = default;
  virtual void Fill(CacheMetaDataMap& map) = 0;  // with entries that it keeps sharing: copy one to change it
};

}  // namespace CGx
