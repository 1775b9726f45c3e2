#pragma once

#include "framework/core/Export.h"
#include "host/framework/model/ModelTolerance.h"
#include "host/graphics/values/GRxColor.h"
#include "host/modeler/bodies/MIxDualCurrency.h"
#include "host/scene/nodes/TGxAttribute.h"

#include <map>

// How far the tolerances of a part hold each of its faces. Whoever renders the part draws the faces once more in the
// colours that go with it.
class KWTG_API TGxToleranceAnalysisAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(TGxToleranceAnalysisAttribute)
 public:
  using Status = ModelToleranceFeatureConstrainedStatusEnum;

  TGxToleranceAnalysisAttribute() = default;
  explicit TGxToleranceAnalysisAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  void AddFaceStatus(const MIxDualCurrency& face, Status status) { m_statuses[face] = status; }
  Status GetFaceStatus(const MIxDualCurrency& face) const;  // 2 for a face that was not added
  void Clear() { m_statuses.clear(); }

  // The document may want the faces to stand out that are not held.
  static GRxColor GetColor(Status status, bool showUnheld);

  void AddToDump(CStringArray& lines) override;
  bool operator==(const TGxAttribute& other) const override;  // as many faces

 private:
  std::map<MIxDualCurrency, Status> m_statuses;
};
