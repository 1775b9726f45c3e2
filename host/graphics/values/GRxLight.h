#pragma once

#include "host/geometry/OlGeMatrix3d.h"
#include "host/graphics/values/GRxColor.h"
#include "host/utility/WString.h"

// One lamp. A value.
struct GRxLight {
  enum ESpace : std::int32_t { Unset = 0, Eye = 1, World = 2, Ground = 4 };

  std::int32_t space = Unset;  // where direction and position are measured
  GRxColor diffuse{1, 1, 1, 1};
  GRxColor specular{0, 0, 0, 1};  // of its highlights on a shiny material
  GRxColor ambient{0, 0, 0, 1};
  OlGeVector3d direction{0, 0, -1};  // in which the light travels
  OlGePoint3d position{};            // the braces, or Clang warns of lights that leave it out
  bool operator==(const GRxLight&) const = default;
};

// Light that comes from a picture of the surroundings. A value; cleared, there is none.
class GRxImageBasedLighting {
 public:
  void Clear() { *this = {}; }
  void SetID(std::int32_t source) { m_source = source; }
  std::int32_t GetID() const { return m_source; }
  void SetDirectory(const WString& directory) { m_directory = directory; }
  const WString& GetDirectory() const { return m_directory; }
  void SetBrightness(double brightness) { m_brightness = brightness; }
  double GetBrightness() const { return m_brightness; }
  void SetRotation(const OlGeMatrix3d& rotation) { m_rotation = rotation; }
  const OlGeMatrix3d& GetRotation() const { return m_rotation; }
  void SetReflection(const WString& image) { m_reflection = image; }
  const WString& GetReflection() const { return m_reflection; }
  void SetMapTypeByDimension(std::int32_t dimension) { m_dimension = dimension; }
  std::int32_t GetDimension() const { return m_dimension; }
  void SetExposureBase(double exposure) { m_exposureBase = exposure; }
  double GetExposureBase() const { return m_exposureBase; }
  bool operator==(const GRxImageBasedLighting&) const = default;

 private:
  std::int32_t m_source = 0;
  WString m_directory;
  double m_brightness = 0;
  OlGeMatrix3d m_rotation;
  WString m_reflection;
  std::int32_t m_dimension = 0;
  double m_exposureBase = 0;
};
