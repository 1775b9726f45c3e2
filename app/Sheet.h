#pragma once

#include "host/graphics/GRxDevice.h"
#include "host/graphics/GRxSoftwareTarget.h"
#include "host/scene/TGxGraphicsContext.h"
#include "host/scene/TGxSceneWalk.h"
#include "host/scene/TGxVisualStyle.h"

#include <cstdint>

// One picture with several views side by side. Panels count from 0, row by row.
class Sheet {
 public:
  explicit Sheet(std::int32_t columns, std::int32_t rows = 1, std::int32_t width = 480, std::int32_t height = 360);

  CRect Panel(std::int32_t number) const;
  void Caption(std::int32_t panel, const WString& text);  // along its lower edge
  bool Save(const WString& path) { return m_target.SaveImage(path); }
  GRxSoftwareTarget& Target() { return m_target; }

 private:
  std::int32_t m_columns, m_width, m_height;
  GRxDisplay m_display;
  GRxSoftwareTarget m_target;
};

// A view of a scene in one panel of a sheet. It may draw several frames; each one starts from an empty panel.
class View {
 public:
  View(Sheet& sheet, std::int32_t panel, RSeRef<TGxSceneNode> root);

  // Shows the whole scene, or the box, seen from that direction.
  View& From(const OlGeVector3d& direction, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  View& From(const OlGeVector3d& direction, const BBox& box, const OlGeVector3d& up = OlGeVector3d::kZAxis);
  View& Draw();

  TGxGraphicsContext& Context() { return m_context; }
  TGxSceneWalk& Walk() { return m_walk; }

 private:
  Sheet& m_sheet;
  CRect m_panel;
  void* m_empty;  // the panel before the first frame; the target's
  TGxVisualStyle m_style;
  TGxGraphicsContext m_context;
  TGxSceneWalk m_walk;
};
