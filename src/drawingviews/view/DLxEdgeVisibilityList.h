#pragma once

#include "framework/core/Export.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/RSeVMeta.h"

class RSeMetaContext;
class UTxResult;

// Said which edges of a view were shown. Nothing uses it any more: it is here so that old documents load, and forgets
// what they hold.
class KWTG_API DLxEdgeVisibilityList : public RSeIDed {
  RSE_CLASS(DLxEdgeVisibilityList)
 public:
  DLxEdgeVisibilityList() = default;
  explicit DLxEdgeVisibilityList(const RSeStream* stream) : RSeIDed(stream) {}

 private:
  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);
};
