#pragma once

#include "host/scene/nodes/TGxSceneNode.h"

#include <memory>

class GRxImageProvider;

// Draws the picture of an image provider. The node's origin is the picture's upper left corner.
class TGxImageNode : public TGxSceneNode {
  RSE_CLASS(TGxImageNode)
 public:
  TGxImageNode();
  explicit TGxImageNode(const RSeStream* stream);
  TGxImageNode(const TGxImageNode& other);  // without a provider
  TGxImageNode& operator=(const TGxImageNode& other);
  ~TGxImageNode() override;

  // Owned. Null draws nothing.
  GRxImageProvider* GetImageProvider() const { return m_provider.get(); }
  void SetImageProvider(GRxImageProvider* provider);

  double GetWidth() const { return m_width; }
  double GetHeight() const { return m_height; }
  std::int32_t GetTransparencyMode() const { return m_transparencyMode; }  // 1: see-through background
  void SetTransparencyMode(std::int32_t mode) { m_transparencyMode = mode; }
  bool IsPrintedLast() const { return TestSceneFlag(c_printedLast); }  // in the second of the two passes for images
  void SetPrintedLast(bool last) { SetSceneFlag(c_printedLast, last); }

  void Render(TGxRenderContext* context) override;
  void Select(TGxSelectionContextBase* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  const OlGeMatrix3d& Matrix(TGxSceneContext*) override { return m_matrix; }

  virtual void SetWidth(const double& width) { m_width = width; }
  virtual void SetHeight(const double& height) { m_height = height; }
  virtual void SetMatrix(const OlGeMatrix3d& matrix) { m_matrix = matrix; }
  virtual bool GetLightingPreference() { return false; }
  virtual void OnSelect(TGxSelectionContextBase*, OlGePoint3d&) {}  // the pick meets the picture here, in world space

 private:
  static constexpr std::uint32_t c_printedLast = 0x4;

  std::unique_ptr<GRxImageProvider> m_provider;
  double m_width = 0, m_height = 0;
  OlGeMatrix3d m_matrix;
  std::int32_t m_transparencyMode = 0;
};
