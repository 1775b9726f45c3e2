#pragma once

#include "host/geometry/OlGeMatrix3d.h"

#include <any>
#include <cstdint>

class DLxBodySurrogate;
class TGxRealizationContext;

// What the application tells the graphics system about the representation of a model that a view shows.
struct TGxRepresentationExtraData {
  std::any value;
};

// Shows a retained node the bodies that its view has now. The base has none.
class TGxSyncRetainedNodeContext {
 public:
  enum EMode : std::int32_t { Synchronize = 0, BackUp = 1, DuringRealization = 2 };
  enum EList : std::int32_t { ModelBodies = 0, ReferenceBodies = 1 };

  virtual ~TGxSyncRetainedNodeContext() = default;
  virtual std::int32_t GetBodyCount(std::int32_t /*list*/) { return 0; }
  virtual DLxBodySurrogate* GetBodySurrogate(std::int32_t /*list*/, std::int32_t /*entry*/) { return nullptr; }
  virtual OlGeMatrix3d GetBodyTransform(std::int32_t /*list*/, std::int32_t /*entry*/) { return {}; }
  virtual TGxRepresentationExtraData* GetExtraData() { return nullptr; }

  std::int32_t mode = Synchronize;
  bool isDirty = false;  // nothing that is retained can be kept
  TGxRealizationContext* realization = nullptr;

  // The node's answer: how many it holds.
  std::int32_t modelBodies = 0, referenceBodies = 0;
};

// Tells a node that has just been filled which representation it holds.
class TGxSetupRetainedNodeContext : public TGxSyncRetainedNodeContext {
 public:
  TGxRepresentationExtraData* GetExtraData() override { return &m_extraData; }

 private:
  TGxRepresentationExtraData m_extraData;
};
