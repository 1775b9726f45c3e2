#pragma once

namespace Ns {

// The graphics system's storage; handed on, never called.
class IStorageBase {
 public:
  virtual ~IStorageBase() = default;
};

}  // namespace Ns
