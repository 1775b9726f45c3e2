#pragma once

#include <cstdint>
#include <vector>

// A bare triangle mesh: three coordinates a point, three indices a triangle.
class MIxMeshData {
 public:
  MIxMeshData() = default;
  MIxMeshData(std::vector<float> values, std::vector<std::uint32_t> indices) {
    SetMeshData(std::move(values), std::move(indices));
  }

  bool IsEmpty() const { return m_values.empty() && m_indices.empty(); }
  const std::vector<float>& GetValues() const { return m_values; }
  const std::vector<std::uint32_t>& GetIndices() const { return m_indices; }

  void SetMeshData(std::vector<float> values, std::vector<std::uint32_t> indices) {
    m_values = std::move(values);
    m_indices = std::move(indices);
  }

  // Appends the other mesh as it is, no points merged.
  void Combine(const MIxMeshData& other);

 private:
  std::vector<float> m_values;
  std::vector<std::uint32_t> m_indices;
};
