#pragma once

#include "host/framework/documents/FWxSceneDoc.h"

inline constexpr UTxGUID UTxGuidForIFxServerDocument = UTxGUID::FromName(u"IFxServerDocument");

// Offered by a document that is shown in the windows of another one. Any other serves itself.
class IFxServerDocument : public IFxNamedInterface<UTxGuidForIFxServerDocument> {
 public:
  virtual FWxSceneDoc* GetServerDocument() const = 0;
};
