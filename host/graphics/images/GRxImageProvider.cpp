/*
 * Has the factory make an image at the first request and keeps a hold on it until Invalidate or
 * destruction. Images read from a stream go to the caller instead and are not kept here.
 */
#include "host/graphics/images/GRxImageProvider.h"

#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/values/GRxColor.h"
#include "host/platform/Ole.h"

#include <vector>

GRxImageProvider::GRxImageProvider(GRxGraphicsFactory* factory) : m_factory(factory) {}
GRxImageProvider::~GRxImageProvider() = default;

GRxImage* GRxImageProvider::CreateImage() { return m_factory ? m_factory->CreateImage() : nullptr; }

GRxImage* GRxImageProvider::GetImage() {
  // A null from CreateImage is not remembered, so the next call tries again.
  if (!HasImage()) m_image = GRxHeldImage(CreateImage());
  return m_image.Get();
}

void GRxImageProvider::Invalidate(bool release) {
  if (release) m_image = GRxHeldImage();
  else m_image.HandOver();
}

GRxImage* GRxImageProvider::GetImageFromStream(IStream* stream, bool transparent) {
  // Reading begins at the start of the stream, wherever its position was.
  if (!stream || !m_factory || stream->Seek(0, IStream::Start, nullptr) < 0) return nullptr;
  std::vector<std::uint8_t> bytes;
  std::uint8_t block[4096];
  std::uint32_t read = 0;
  while (stream->Read(block, sizeof block, &read) >= 0 && read) bytes.insert(bytes.end(), block, block + read);

  // Owned here until the end, so that bytes that cannot be read do not leave an image behind.
  std::unique_ptr<GRxImage> image(m_factory->CreateImage());
  if (!image->LoadBytes(bytes)) return nullptr;
  if (transparent) {
    // The bottom row comes first, so the lower right corner is the last pixel of the first row.
    const std::uint8_t* corner = image->GetPixels() + 4 * (image->GetWidth() - 1);
    image->SetTransparentColor({corner[0] / 255.0f, corner[1] / 255.0f, corner[2] / 255.0f, 1});
  }
  return image.release();
}
