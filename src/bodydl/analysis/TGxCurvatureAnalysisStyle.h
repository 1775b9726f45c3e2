#pragma once

#include "bodydl/analysis/TGxTexturedAnalysisStyle.h"
#include "host/geometry/OlGeMatrix3d.h"

class TGxTSBodyDLSpecialHandler;

// Colours a body by its curvature. Its handlers write the curvatures into the meshes, as two more sets of texture
// coordinates.
class KWTG_API TGxCurvatureAnalysisStyle : public TGxTexturedAnalysisStyle {
  RSE_CLASS(TGxCurvatureAnalysisStyle)
 public:
  enum EDisplayChannel : std::int32_t { Gaussian = 0, Mean = 1, FirstPrincipal = 2, SecondPrincipal = 3 };
  enum ECoordinateSet : std::int32_t { GaussianAndMean = -1, Principal = -2 };

  explicit TGxCurvatureAnalysisStyle(const WString& name, FWxStyleEditFlag flag = {});
  explicit TGxCurvatureAnalysisStyle(const RSeStream* stream) : TGxTexturedAnalysisStyle(stream) {}

  // The curvatures that the ends of the colour range stand for.
  void GetMinMaxCurvatures(double& minimum, double& maximum) const { minimum = m_minimum, maximum = m_maximum; }
  void SetMinMaxCurvatures(double minimum, double maximum) { m_minimum = minimum, m_maximum = maximum; }
  TGX_GET(EDisplayChannel, DisplayChannel, Gaussian)

  const OlGeMatrix3d& GetTextureMatrix();  // from a pair of curvatures to the texture

  void OnApply(GRxDrawTarget* target) override;
  void OnUnApply(GRxDrawTarget* target) override;
  std::int32_t GetSpecialHandlerSlot() override { return 2; }
  TGxBodyDLSpecialHandler* GetSpecialHandler() override;
  ATTYPE GetATType() override { return Curvature; }
  void GetTextureSize(std::int32_t& width, std::int32_t& height) override { width = 1024, height = 1; }
  virtual TGxTSBodyDLSpecialHandler* GetTSplineSpecialHandler();

 private:
  OlGeMatrix3d m_textureMatrix;
  double m_minimum = -1, m_maximum = 1;
};
