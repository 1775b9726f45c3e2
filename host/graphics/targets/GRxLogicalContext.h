#pragma once

#include "host/utility/WString.h"

#include <cstdint>

class GRxDrawTarget;
struct IUnknown;

// Tells the receiver of drawing calls what is being drawn. Owned by whoever applies it; the receiver copies what it
// wants to keep.
class GRxLogicalContext {
 public:
  enum EKind : std::int32_t {
    RasterView = 11,
    PreciseView = 12,
    ClientTexture = 16,
    DeferredItems = 17,  // GetInterface() answers the address of a std::vector<std::uint32_t> of ids, no interface
    ViewZones = 18,
    ZebraRequest = 19,  // the name holds the request
  };

  virtual ~GRxLogicalContext() = default;
  virtual WString GetName() { return {}; }
  virtual IUnknown* GetInterface() { return nullptr; }  // borrowed until the context is unapplied
  virtual std::int32_t GetKind() { return 0; }          // look here first
};

// Small numbers that are passed in place of a context. They mark a moment and are never unapplied.
enum GRxContextCode : std::int32_t {
  GRxOpensContent = 83,  // a realized list, or content that transparency filters must let pass
  GRxClosesContent = 87,
  GRxOpensCachedImage = 99,
  GRxClosesCachedImage = 103,
};

// True for such a number. Ask before you dereference a context.
inline bool GRxIsContextCode(const GRxLogicalContext* context) {
  return context && reinterpret_cast<std::uintptr_t>(context) < 0x10000;
}

// Marks 2D content that a receiver may retain, for as long as it lives.
class GRx2DRetainedLogicContextHolder {
 public:
  explicit GRx2DRetainedLogicContextHolder(GRxDrawTarget* target, std::int32_t id = 0, bool = false);
  ~GRx2DRetainedLogicContextHolder();
  GRx2DRetainedLogicContextHolder(const GRx2DRetainedLogicContextHolder&) = delete;
  GRx2DRetainedLogicContextHolder& operator=(const GRx2DRetainedLogicContextHolder&) = delete;

 private:
  GRxDrawTarget* m_target;
};
