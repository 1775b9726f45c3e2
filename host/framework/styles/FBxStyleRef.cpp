/*
 * Moves the use count of a loaded style by one, up for a positive change and down otherwise.
 */
#include "host/framework/styles/FBxStyleRef.h"

void FBxStyleUtil::ReferenceCount(const RSeRefBase& style, std::int32_t change) {
  if (!style.IsLoaded()) return;
  auto* used = static_cast<FWxStyle*>(style.Target());
  if (change > 0) used->IncrementUseCount();
  else used->DecrementUseCount();
}
