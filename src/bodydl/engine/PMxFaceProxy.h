#pragma once

#include "framework/core/Export.h"
#include "host/framework/model/NMxFeatureId.h"
#include "host/scene/lists/TGxDLModelProxy.h"
#include "host/utility/UFRxPassiveOccPath.h"

#include <vector>

class RSeCloneCommander;
class UTxResult;

// Leads from the items of a body's face back to the face: by the features that made it, not by the face itself. Made
// and resolved by the application.
class KWTG_API PMxFaceProxy : public TGxDLModelProxy {
  RSE_CLASS(PMxFaceProxy)
 public:
  explicit PMxFaceProxy(const std::vector<NMxFeatureId>& featureIds) : m_featureIds(featureIds) {}
  explicit PMxFaceProxy(const RSeStream* stream) : TGxDLModelProxy(stream) {}

  const std::vector<NMxFeatureId>& GetFeatureIds() const { return m_featureIds; }

  // Of the body's occurrence below the part; empty for none. Setting an empty path changes nothing.
  const RDxPassiveOccPath& GetRelativePath() const { return m_relativePath; }
  void SetRelativePath(const RDxPassiveOccPath& path);

  std::uint32_t GetBodyId() const { return m_bodyId; }  // among the bodies of one display list; 0: none
  void SetBodyId(std::uint32_t id) { m_bodyId = id; }

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult Clone(PMxFaceProxy* target, RSeCloneCommander* commander);

  std::vector<NMxFeatureId> m_featureIds;
  RDxPassiveOccPath m_relativePath;
  std::uint32_t m_bodyId = 0;
};

// Knows a place on the face too.
class KWTG_API PMxSimpleFaceProxy : public PMxFaceProxy {
  RSE_CLASS(PMxSimpleFaceProxy)
 public:
  PMxSimpleFaceProxy(const std::vector<NMxFeatureId>& featureIds, const OlGePoint3d& point, const OlGeVector3d& normal)
      : PMxFaceProxy(featureIds), m_point(point), m_normal(normal) {}
  explicit PMxSimpleFaceProxy(const RSeStream* stream) : PMxFaceProxy(stream) {}

  const OlGePoint3d& GetPoint() const { return m_point; }
  const OlGeVector3d& GetNormal() const { return m_normal; }

 private:
  OlGePoint3d m_point;
  OlGeVector3d m_normal;
};

// The proxy of old documents, which knew only the place.
class KWTG_API PMxOldFaceProxy : public TGxDLModelProxy {
  RSE_CLASS(PMxOldFaceProxy)
 public:
  explicit PMxOldFaceProxy(const RSeStream* stream) : TGxDLModelProxy(stream) {}

 private:
  OlGePoint3d m_point;
  OlGeVector3d m_normal;
};
