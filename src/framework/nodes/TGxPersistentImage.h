#pragma once

#include "framework/core/Export.h"
#include "host/graphics/images/GRxImage.h"
#include "host/runtime/RSeRef.h"

#include <array>
#include <memory>

class TGxPersistentImageProvider;
template <class M>
struct RSeCodec;

// Keeps the pixels of a picture in a document. Pictures themselves are never stored: this one makes a new one whenever
// it is needed. Whoever fills the picture says so with SetValid(true), which keeps its pixels.
class KWTG_API TGxPersistentImage : public RSeIDed {
  RSE_CLASS(TGxPersistentImage)
 public:
  TGxPersistentImage();
  explicit TGxPersistentImage(const RSeStream* stream);
  ~TGxPersistentImage() override;

  GRxImage* GetNewBlankImage();  // to be filled; the pixels kept so far are for nothing
  GRxImage* GetImage() const;    // stays this object's; null when the pixels make none

  // Whether the pixels are those of the picture. Answers false when it has none to keep.
  bool SetValid(bool valid);
  bool IsValid() const { return m_isValid; }

  // Whether new pictures get the pixels or are blank.
  void SetHasImage(bool has) { m_hasImage = has; }
  bool HasImage() const { return m_hasImage; }

  bool FillImageFromCache(GRxImage* image);  // false without pixels

  // False: somebody else has taken the picture over and deletes it.
  void SetProviderToHandleImageRelease(bool handles);

 private:
  // As the picture was when it was filled. Nobody changes these pixels, so clones share them.
  struct Cache {
    std::int32_t height = 0, width = 0;
    std::array<std::uint8_t, 5> spare{};  // only kept
    std::shared_ptr<const GRxImage::Pixels> pixels;
  };
  friend struct RSeCodec<Cache>;

  bool CacheImage();

  bool m_isValid = false;
  bool m_hasImage = false;
  bool m_isCached = false;
  Cache m_cache;
  std::unique_ptr<TGxPersistentImageProvider> m_provider;
};
