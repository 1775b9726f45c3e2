#pragma once

#include "host/graphics/images/GRxHeldImage.h"

#include <cstdint>
#include <memory>

class GRxGraphicsFactory;
class GRxImage;
struct HostDC;
struct IStream;
struct RECT;
using HDC = HostDC*;

// Makes an image on demand and holds it. The base's image is blank.
class GRxImageProvider {
 public:
  explicit GRxImageProvider(GRxGraphicsFactory* factory);
  GRxImageProvider(const GRxImageProvider&) = delete;
  GRxImageProvider& operator=(const GRxImageProvider&) = delete;
  virtual ~GRxImageProvider();

  virtual bool Print(HDC, RECT*) { return false; }
  virtual bool HasNativeSize() { return false; }
  virtual void SetR22Strategy(std::int32_t) {}
  virtual GRxImage* CreateImage();  // the caller owns it; null: no image

  GRxImage* GetImage();  // created at the first request
  bool HasImage() const { return m_image.Get() != nullptr; }

  // Forgets the image. With `release` false somebody else deletes it.
  void Invalidate(bool release);

  void SetSize(std::int32_t cx, std::int32_t cy) { m_cx = cx, m_cy = cy; }
  void GetSize(std::int32_t& cx, std::int32_t& cy) const { cx = m_cx, cy = m_cy; }

  // A new image from the PNG or JPEG bytes of a stream, which stays the caller's; null when they cannot be read. Of a
  // transparent one the colour in the lower right corner is see-through.
  GRxImage* GetImageFromStream(IStream* stream, bool transparent);

 protected:
  GRxGraphicsFactory* m_factory;

 private:
  GRxHeldImage m_image;
  std::int32_t m_cx = 0, m_cy = 0;
};
