#pragma once

#include "host/framework/styles/FWxStyle.h"
#include "host/runtime/RSeCodec.h"

// What references to styles have in common.
struct FBxStyleUtil {
  static void ReferenceCount(const RSeRefBase& style, std::int32_t change);  // of a style in memory
};

// A reference that counts as a use of its style. As a stored field it keeps the count by itself: a stored index counts
// nothing, and the fix-up, which makes it a reference again, counts the use.
template <class T>
class FBxStyleRef : public RSeRef<T> {
 public:
  FBxStyleRef() = default;
  FBxStyleRef(const RSeRef<T>& style) : RSeRef<T>(style) { FBxStyleUtil::ReferenceCount(*this, 1); }
  FBxStyleRef(const FBxStyleRef& other) : FBxStyleRef(static_cast<const RSeRef<T>&>(other)) {}
  FBxStyleRef& operator=(const FBxStyleRef& other) { return *this = static_cast<const RSeRef<T>&>(other); }
  FBxStyleRef& operator=(const RSeRef<T>& style) {
    FBxStyleUtil::ReferenceCount(style, 1);
    FBxStyleUtil::ReferenceCount(*this, -1);
    RSeRef<T>::operator=(style);
    return *this;
  }
  ~FBxStyleRef() { FBxStyleUtil::ReferenceCount(*this, -1); }
};

template <class T>
struct RSeCodec<FBxStyleRef<T>> : RSeCodecSteps {
  using Plain = RSeRef<T>;
  static constexpr std::uint32_t c_leastBytes = RSeCodec<Plain>::c_leastBytes;

  static void Save(const FBxStyleRef<T>& ref, RSeStream& stream) { RSeCodec<Plain>::Save(ref, stream); }
  static void Load(FBxStyleRef<T>& ref, RSeStream& stream) {
    Plain stored;
    RSeCodec<Plain>::Load(stored, stream);
    ref = stored;
  }
  static void Fix(FBxStyleRef<T>& ref, RSeMetaContext& context) {
    Plain fixed = ref;
    RSeCodec<Plain>::Fix(fixed, context);
    ref = fixed;
  }
  static void Clone(const FBxStyleRef<T>& source, FBxStyleRef<T>& target, RSeCloneCommander& commander) {
    Plain clone;
    RSeCodec<Plain>::Clone(source, clone, commander);
    target = clone;
  }
};
