/*
 * Stores a picture as raw pixels and makes a GRxImage from them on demand. GetImage asks the
 * provider, whose CreateImage calls back to its owner: without m_hasImage the new image stays
 * blank, otherwise FillImageFromCache must succeed. SetValid(true) goes the other way and takes
 * size and pixels from the image into m_cache, which the codec saves and loads. A terminator on
 * the owner's segment releases the image through the provider.
 */
#include "framework/nodes/TGxPersistentImage.h"

#include "framework/core/Registry.h"
#include "host/graphics/images/GRxImageProvider.h"
#include "host/scene/view/TGxSceneManager.h"

template <>
struct RSeCodec<TGxPersistentImage::Cache> : RSeCodecSteps {
  using Cache = TGxPersistentImage::Cache;

  static void Save(const Cache& cache, RSeStream& stream) {
    stream.Write(cache.height);
    stream.Write(cache.width);
    stream.Write(cache.spare.data(), static_cast<std::uint32_t>(cache.spare.size()));
    // No byte count is stored; Load works it out as four times height times width.
    if (cache.pixels) stream.Write(cache.pixels->data(), static_cast<std::uint32_t>(cache.pixels->size()));
  }
  static void Load(Cache& cache, RSeStream& stream) {
    stream.Read(cache.height);
    stream.Read(cache.width);
    stream.Read(cache.spare.data(), static_cast<std::uint32_t>(cache.spare.size()));
    // Must come before the casts to unsigned, which would turn -1 into a huge size.
    if (cache.height < 0 || cache.width < 0) UTX_THROW_BAD_DATA();
    const std::uint64_t pixels = std::uint64_t(cache.height) * std::uint64_t(cache.width);
    // Dividing the limit avoids overflow in 4 * pixels and keeps the byte count within 32 bits.
    // With 100 bytes left, 5 by 5 passes and 5 by 6 is refused before the pixels are read.
    if (pixels > std::min<std::uint64_t>(stream.Remaining(), UINT32_MAX) / 4) UTX_THROW_BAD_DATA();
    if (!pixels) return;
    GRxImage::Pixels bytes;
    stream.Read(bytes, static_cast<std::uint32_t>(4 * pixels));
    cache.pixels = std::make_shared<const GRxImage::Pixels>(std::move(bytes));
  }
};

template <>
struct RSeRow<TGxPersistentImage> {
  using T = TGxPersistentImage;
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxPersistentImage";
  static constexpr std::uint16_t version = 1;
  static constexpr bool readsNewerAsOldest = true;
  static constexpr std::tuple fields{RSeField(&T::m_hasImage), RSeField(&T::m_isCached), RSeField(&T::m_cache),
                                     RSeField(&T::m_isValid).Since(1)};
};
RSE_REGISTER(TGxPersistentImage)

namespace {

// Lets go of the picture before the document does.
class TGxPersistentImageTerminator : public RSeTerminator {
 public:
  TGxPersistentImageTerminator(RSeSegment* segment, TGxPersistentImageProvider& provider)
      : RSeTerminator(segment, 55), m_provider(provider) {}
  void Terminate() override;

 private:
  TGxPersistentImageProvider& m_provider;
};

}  // namespace

// Makes pictures from the pixels of its owner.
class TGxPersistentImageProvider : public GRxImageProvider {
 public:
  explicit TGxPersistentImageProvider(TGxPersistentImage& owner)
      : GRxImageProvider(TGxSceneManager::Get()->GetGraphicsFactory()),
        m_owner(owner),
        m_terminator(RSe::SegmentOf(&owner), *this) {}
  ~TGxPersistentImageProvider() override {
    RSe::NotifyOfDelete(this);
    Release();
  }

  GRxImage* CreateImage() override {
    std::unique_ptr<GRxImage> image(GRxImageProvider::CreateImage());
    // The unique_ptr still owns the image if filling fails, so it is deleted and the caller gets
    // null.
    return !m_owner.HasImage() || m_owner.FillImageFromCache(image.get()) ? image.release() : nullptr;
  }

  void Release() { Invalidate(m_handlesRelease); }
  void SetHandlesRelease(bool handles) { m_handlesRelease = handles; }

 private:
  TGxPersistentImage& m_owner;
  TGxPersistentImageTerminator m_terminator;
  bool m_handlesRelease = true;
};

// Defined down here because it needs the complete provider class.
void TGxPersistentImageTerminator::Terminate() { m_provider.Release(); }

TGxPersistentImage::TGxPersistentImage() : m_provider(std::make_unique<TGxPersistentImageProvider>(*this)) {}
TGxPersistentImage::TGxPersistentImage(const RSeStream* stream)
    : RSeIDed(stream), m_provider(std::make_unique<TGxPersistentImageProvider>(*this)) {}
TGxPersistentImage::~TGxPersistentImage() = default;

GRxImage* TGxPersistentImage::GetNewBlankImage() {
  // Cleared before GetImage, as CreateImage reads it to choose a blank image. The new provider
  // also starts with m_handlesRelease true again.
  m_hasImage = false;
  m_provider = std::make_unique<TGxPersistentImageProvider>(*this);
  return GetImage();
}

GRxImage* TGxPersistentImage::GetImage() const { return m_provider->GetImage(); }

bool TGxPersistentImage::SetValid(bool valid) {
  // After GetNewBlankImage m_isValid may still be true, but m_hasImage is false, so SetValid(true)
  // takes the new pixels. SetValid(false) just clears the flag and leaves the cache.
  const bool isSoAlready = valid == m_isValid && (!valid || m_hasImage);
  if (!isSoAlready) m_isValid = valid && CacheImage();
  return m_isValid == valid;
}

bool TGxPersistentImage::CacheImage() {
  const GRxImage* image = GetImage();
  m_hasImage = m_isCached = image && image->IsValid();
  if (!m_hasImage) return false;
  m_cache.height = image->GetHeight();
  m_cache.width = image->GetWidth();
  m_cache.pixels = image->SharedPixels();
  return true;
}

bool TGxPersistentImage::FillImageFromCache(GRxImage* image) {
  if (!image || !m_cache.pixels || !image->SetSize(m_cache.width, m_cache.height)) return false;
  std::ranges::copy(*m_cache.pixels, image->GetPixels());
  image->SetOn(true);
  image->SetTolerance(0.01f);
  return true;
}

void TGxPersistentImage::SetProviderToHandleImageRelease(bool handles) { m_provider->SetHandlesRelease(handles); }
