#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/runtime/RSeCodec.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <cstdint>
#include <map>

// What an assembly's model keeps of occurrences that it shows otherwise than their own documents do.

template <>
struct RSeCodec<RDxPassiveOccPath> : RSeCodecSteps {
  static void Save(const RDxPassiveOccPath& path, RSeStream& stream);
  static void Load(RDxPassiveOccPath& path, RSeStream& stream);
};

// Names one occurrence below the assembly, and which of its bodies are replaced by which.
class AmRxOccurrenceOverride : public RSeIDed {
  RSE_CLASS(AmRxOccurrenceOverride)
 public:
  explicit AmRxOccurrenceOverride(const RDxPassiveOccPath& path) : m_path(path) {}
  explicit AmRxOccurrenceOverride(const RSeStream* stream) : RSeIDed(stream) {}

  const RDxPassiveOccPath& GetOccurrencePath() const { return m_path; }

  // Both are ids of body nodes. 0 for a node that replaces none.
  std::uint32_t FindOriginalNodeId(std::uint32_t overrideNodeId) const;
  void SetOriginalNodeId(std::uint32_t overrideNodeId, std::uint32_t id) { m_originalIds[overrideNodeId] = id; }

 private:
  RDxPassiveOccPath m_path;
  std::map<std::uint32_t, std::uint32_t> m_originalIds;
};

// Another place for one node of a sub-assembly, in that one's frame.
class AmRxPositionOverride : public RSeIDed {
  RSE_CLASS(AmRxPositionOverride)
 public:
  enum EFlag : std::uint32_t { OfPositionalView = 1, Dragged = 4 };

  AmRxPositionOverride(std::uint32_t nodeId, const OlGeMatrix3d& matrix, const UTxGUID& state, std::uint32_t flags)
      : m_matrix(matrix), m_state(state), m_nodeId(nodeId), m_flags(flags) {}
  explicit AmRxPositionOverride(const RSeStream* stream) : RSeIDed(stream) {}

  const OlGeMatrix3d& GetMatrix() const { return m_matrix; }
  void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }
  const UTxGUID& GetPRId() const { return m_state; }  // the positional state that it belongs to; null: to all
  std::uint32_t GetNodeId() const { return m_nodeId; }
  bool IsFlagOn(EFlag flag) const { return m_flags & flag; }

 private:
  OlGeMatrix3d m_matrix;
  UTxGUID m_state;
  std::uint32_t m_nodeId = 0;
  std::uint32_t m_flags = 0;
};
