#pragma once

#include "host/framework/FWxSceneDoc.h"

inline constexpr UTxGUID UTxGuidForIFxServerDocument = UTxGUID::FromName(u"IFxServerDocument");

// Offered by a document that is shown in the windows of another one. Any other serves itself.
class IFxServerDocument : public IFxNamedInterface<UTxGuidForIFxServerDocument> {
 public:
  virtual FWxSceneDoc* GetServerDocument() const = 0;

  static FWxSceneDoc* Of(FWxSceneDoc* document) {
    const auto* served = RSe::Find<IFxServerDocument>(FWx::InterfaceSet(document), UTxGuidForIFxServerDocument);
    return served ? served->GetServerDocument() : document;
  }
};
