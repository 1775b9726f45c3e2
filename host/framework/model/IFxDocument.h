#pragma once

#include "host/runtime/RSeInterfaces.h"
#include "host/runtime/RSeRef.h"
#include "host/utility/UTxGuidForIFx.h"

#include <cstdint>

class FBxStylesManager;
class RDxComponent;
class RSeSegment;

// Services that a document offers to everything in it (RSe::Service). A document may lack any of them.

template <const UTxGUID& guid, class Base = IFxInterface>
class IFxNamedInterface : public Base {
 public:
  static constexpr const UTxGUID& c_guid = guid;
  const UTxGUID& GetInterfaceGuid() const final { return guid; }
};

class IFxDocument : public IFxNamedInterface<UTxGuidForIFxDocument> {
 public:
  enum EType : std::int32_t { Part = 1, Assembly = 2, Drawing = 4 };
  virtual EType GetDocumentType() const = 0;
  virtual bool IgnoresNeverVisible() const = 0;  // attributes that hide something for good then hide nothing
};

class IFxDocumentData : public IFxNamedInterface<UTxGuidForIFxDocumentData> {
 public:
  virtual bool IsPartDocument() const = 0;
};

class IFxSegments : public IFxNamedInterface<UTxGuidForIFxSegments> {
 public:
  virtual RSeSegment* GetSegment() const = 0;  // the one that the scene lies in
};

class IFxStyles : public IFxNamedInterface<UTxGuidForIFxStyles> {
 public:
  virtual FBxStylesManager* GetStylesManager() const = 0;
};

class IFxComponent : public IFxNamedInterface<UTxGuidForIFxComponent> {
 public:
  virtual RSeRef<RDxComponent> GetComponent() const = 0;  // for nodes that were stored without one
};
