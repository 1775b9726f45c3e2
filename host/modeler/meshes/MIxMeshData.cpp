#include "host/modeler/meshes/MIxMeshData.h"

void MIxMeshData::Combine(const MIxMeshData& other) {
  const auto shift = static_cast<std::uint32_t>(m_values.size() / 3);
  m_values.resize(std::size_t{3} * shift);  // an incomplete last point would turn all that follow
  for (std::uint32_t index : other.m_indices) m_indices.push_back(index + shift);
  m_values.insert(m_values.end(), other.m_values.begin(), other.m_values.end());
}
