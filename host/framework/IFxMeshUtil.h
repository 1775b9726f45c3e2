#pragma once

#include "host/framework/IFxDocument.h"
#include "host/utility/WString.h"

#include <vector>

class TGxSceneNode;

// What the application knows about meshes, for the whole process. It may be missing.
class IFxMeshUtil : public IFxNamedInterface<UTxGuidForIFxMeshUtil, IFxStaticInterface> {
 public:
  // Old documents show a mesh as client graphics: that of client 1 begins an object, those of client 0 belong to it.
  enum EClient : std::int32_t { MemberClient = 0, HeadClient = 1 };
  virtual WString GetClientId(std::int32_t client) const = 0;

  // Makes one mesh object of them; without a head when the document has none.
  virtual void FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) = 0;
};

// Notes what it is asked to mend.
class FWxMeshUtil : public IFxMeshUtil, public RSeStaticInterface {
 public:
  struct Object {
    RSeRef<TGxSceneNode> head;
    std::vector<RSeRef<TGxSceneNode>> members;
  };

  FWxMeshUtil();
  static FWxMeshUtil& Get();

  WString GetClientId(std::int32_t client) const override;
  void FixClientFeature(RSeRef<TGxSceneNode> head, const std::vector<RSeRef<TGxSceneNode>>& members) override;

  std::vector<Object> fixed;
};
