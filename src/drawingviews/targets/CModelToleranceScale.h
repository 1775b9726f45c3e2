#pragma once

#include "framework/core/Export.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <optional>

// An enlarged view needs finer triangles: divides a tolerance that was set by the view's scale, while it lives.
class KWTG_API CModelToleranceScale {
 public:
  CModelToleranceScale(TGxGraphicsContext* view, double scale) : m_view(view) {
    if (!view || !(scale > 1) || !view->IsModelToleranceSet()) return;
    m_before = view->GetModelTolerance();
    view->SetModelTolerance(*m_before / scale);
  }
  virtual ~CModelToleranceScale() {
    if (m_before) m_view->SetModelTolerance(*m_before);
  }
  CModelToleranceScale(const CModelToleranceScale&) = delete;
  CModelToleranceScale& operator=(const CModelToleranceScale&) = delete;

 private:
  TGxGraphicsContext* m_view;
  std::optional<double> m_before;
};
