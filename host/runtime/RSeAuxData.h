#pragma once

#include <memory>

class RSeMetaContext;

// Data that others hang on an object.
class RSeAuxData {
 public:
  virtual ~RSeAuxData() = default;
  virtual void FixPtrs(RSeMetaContext&) {}
};
using RSeAuxDataPtr = std::shared_ptr<RSeAuxData>;
