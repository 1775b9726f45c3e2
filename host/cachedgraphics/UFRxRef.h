#pragma once

#include "host/runtime/RSeCodec.h"

#include <cstdint>

class UFRxOccurrence;

// How the occurrence model refers to something that may lie in another document. A member of what holds it, and stored
// inside that.
class UFRxRef : public RSeVMeta {
  RSE_CLASS(UFRxRef)
 public:
  UFRxRef() = default;
  explicit UFRxRef(const RSeStream* stream) : RSeVMeta(stream) {}

  virtual bool TargetDocumentLoaded() const { return m_target.IsLoaded(); }  // loads nothing

 protected:
  RSeRef<RSeIDed> m_target;
};

// One to an identified object. Documents know it as a UFRxRef.
class UFRxIDedRef : public UFRxRef {
 public:
  enum EValidTargets : std::int32_t { ForLoading = 2, Made = 5 };

  explicit UFRxIDedRef(std::int32_t validTargets, RSeRef<RSeIDed> target = {}) : m_validTargets(validTargets) {
    m_target = target;
  }

  RSeRef<RSeIDed> Target() const { return m_target; }
  void Target(RSeRef<RSeIDed> target) { Target(nullptr, target); }
  void Target(UFRxOccurrence* context, RSeRef<RSeIDed> target) {
    m_context = context;
    m_target = target;
  }
  UFRxOccurrence* Context() const { return m_context; }  // within which the target is meant; may be null

  std::int32_t ValidTargets() const { return m_validTargets; }
  void SetValidTargets(std::int32_t targets) { m_validTargets = targets; }

 private:
  std::int32_t m_validTargets;
  UFRxOccurrence* m_context = nullptr;
};

template <>
struct RSeCodec<UFRxIDedRef> : RSeCodec<UFRxRef> {};
