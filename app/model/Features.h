#pragma once

#include "host/framework/model/PartObjects.h"

// What the parts of this application are made of. The objects lie in the document's model segment and are stored there
// while something refers to them.

// Joins a body to the part, or cuts it out. The body stays with the feature as its tool.
class ToolFeature : public RDxFeature {
  RSE_CLASS(ToolFeature)
 public:
  explicit ToolFeature(RSeRef<RDxBody> tool) : m_tool(tool) {}
  explicit ToolFeature(const RSeStream* stream) : RDxFeature(stream) {}

  MIxBODY Tool() const;  // null without

 private:
  RSeRef<RDxBody> m_tool;
};

// Repeats a feature at equal angles all around an axis.
class CircularPattern : public RDxPolarPattern {
  RSE_CLASS(CircularPattern)
 public:
  CircularPattern(RSeRef<RDxFeature> seed, std::uint32_t count, const OlGePoint3d& point, const OlGeVector3d& axis)
      : m_seed(seed), m_count(count), m_point(point), m_axis(axis) {}
  explicit CircularPattern(const RSeStream* stream) : RDxPolarPattern(stream) {}

  const RSeRef<RDxFeature>& Seed() const { return m_seed; }
  std::uint32_t Count() const { return m_count; }  // the seed included
  const OlGePoint3d& AxisPoint() const { return m_point; }
  const OlGeVector3d& AxisDirection() const { return m_axis; }

 private:
  RSeRef<RDxFeature> m_seed;
  std::uint32_t m_count = 1;
  OlGePoint3d m_point;
  OlGeVector3d m_axis;
};
