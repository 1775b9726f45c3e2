#pragma once

#include "host/graphics/targets/GRxStateTarget.h"

// One call of a recording target.
struct GRxCall {
  std::string operation;
  std::string arguments;                      // in words; see GRxCallText.h
  std::shared_ptr<const GRxDrawState> state;  // after the call
  std::shared_ptr<const GRxDrawView> view;
  std::int32_t pushDepth = 0;
  std::int32_t list = 0;                 // the open one
  std::vector<GRxPrimitive> primitives;  // what it drew; of DrawList all that the list holds
};

// Draws nothing and writes down every call, so that tests can read what was drawn, and how.
class GRxRecordingTarget : public GRxStateTarget {
 public:
  using GRxStateTarget::GRxStateTarget;

  std::vector<GRxCall> calls;

  // The calls of one operation, in their order.
  std::vector<const GRxCall*> Find(std::string_view operation) const;

 protected:
  bool PaintsOffScreen() const override { return true; }  // as far as its readers are concerned
  bool Records() const override { return true; }
  void Record(const char* operation, std::string arguments) override;
  void Draw(const GRxPrimitive& primitive) override;
};
