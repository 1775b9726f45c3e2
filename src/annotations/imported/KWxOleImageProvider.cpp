/*
 * Makes the image of an embedded object when one is asked for. CreateImage checks the size,
 * prepares a bitmap filled with the key colour and has Print load the object from its storage and
 * draw it there. If that fails, StoredImage turns to the picture kept in the document. For a
 * transparent node the image's see-through colour is read from a corner pixel.
 */
#include "annotations/imported/KWxOleImageProvider.h"

#include "annotations/imported/KWxOleImageNode.h"
#include "host/framework/documents/FWxOleUtil.h"
#include "host/graphics/images/GRxGraphicsFactory.h"
#include "host/graphics/images/GRxImage.h"
#include "host/graphics/values/GRxColor.h"
#include "host/runtime/RSeDatabase.h"
#include "host/scene/nodes/TGxDataUtil.h"
#include "host/utility/Held.h"

#include <memory>

namespace {

// Ends ownership in the way each kind of handle needs. unique_ptr skips it for null, so failed
// opens need no test of their own.
struct Releasing {
  void operator()(IUnknown* object) const { object->Release(); }
  void operator()(HDC dc) const { DeleteDC(dc); }
  void operator()(HBITMAP bitmap) const { DeleteObject(bitmap); }
};
template <class T>
using Released = std::unique_ptr<T, Releasing>;

constexpr std::int64_t c_mostPixels = std::int64_t{1} << 25;  // twice a sheet of A0
constexpr std::int32_t c_pixelsPerMetre = 2925;

Released<IStorage> OpenStorageOf(RSeDatabase& document, std::uint32_t itemId) {
  constexpr std::uint32_t c_readExclusively = 0x10;
  const Released<IStorage> root(document.GetRootStorage());
  IStorage* storage = nullptr;
  if (!root || root->OpenStorage(FWxOleUtil::StorageName(itemId), nullptr, c_readExclusively, nullptr, 0, &storage) < 0)
    return nullptr;
  return Released<IStorage>(storage);
}

bool DrawContent(IViewObject& object, const CDC& dc, const RECT* bounds) {
  constexpr std::uint32_t c_content = 1;
  POINT origin;
  SIZE extent;
  CDC::FromHandle(dc.m_hAttribDC)->GetWindowOrgEx(&origin);
  CDC::FromHandle(dc.m_hAttribDC)->GetWindowExtEx(&extent);
  // IViewObject::Draw expects the window's origin and extents here and not two corners, so the
  // extent is not added to the origin.
  const RECT window{origin.x, origin.y, extent.cx, extent.cy};
  return object.Draw(c_content, -1, nullptr, nullptr, dc.m_hAttribDC, dc.m_hDC, bounds, &window, nullptr, 0) >= 0;
}

}  // namespace

// The transparency mode is read here and not by CreateImage, so it must be set on the node before
// the provider is made.
KWxOleImageProvider::KWxOleImageProvider(KWxOleImageNode* node)
    : GRxImageProvider(TGxDataUtil::GetGraphicsFactory()),
      m_pNode(node),
      m_bTransparent(node->GetTransparencyMode() == 1) {}

bool KWxOleImageProvider::Print(HDC handle, RECT* bounds) {
  constexpr std::int32_t c_forAccess = 4;
  const CDC* dc = CDC::FromHandle(handle);
  RSeDatabase* document = RSe::DatabaseOf(m_pNode);
  if (!dc || !document) return false;
  UTxResult opened;
  // Declared before the storage and the object, so that the store closes only after both are
  // released.
  const OpenCloseDbStore store(document, c_forAccess, opened, false, false);
  if (opened.IsError()) return false;

  const Released<IStorage> storage = OpenStorageOf(*document, m_pNode->GetItemId());
  void* loaded = nullptr;
  // The result is not needed: on failure loaded stays null, and the test of object below covers
  // that as well as a missing storage.
  if (storage) OleLoad(storage.get(), IID_IViewObject, nullptr, &loaded);
  const Released<IViewObject> object(static_cast<IViewObject*>(loaded));
  return object && DrawContent(*object, *dc, bounds);
}

GRxImage* KWxOleImageProvider::CreateImage() {
  BITMAPINFO header{.xPixelsPerMetre = c_pixelsPerMetre, .yPixelsPerMetre = c_pixelsPerMetre};
  GetSize(header.width, header.height);
  // The product is taken in 64 bits. 16384 by 16384 passes PixelsAlong on each side but makes
  // 268435456 pixels and is refused, while 8192 by 4096 just fits. A side of 0 gives no image
  // either.
  if (header.width <= 0 || header.height <= 0 || std::int64_t{header.width} * header.height > c_mostPixels)
    return nullptr;
  header.imageSize = static_cast<std::uint32_t>(header.bitsPerPixel / 8 * header.width * header.height);

  const Released<HostDC> dc(CreateCompatibleDC(nullptr));
  void* pixels = nullptr;
  const Released<HostBitmap> bitmap(dc ? CreateDIBSection(dc.get(), &header, 0, &pixels, nullptr, 0) : nullptr);
  if (!bitmap) return nullptr;

  // Declared last of the three, so the former bitmap is selected again before ours is deleted; GDI
  // does not delete a bitmap that is still selected.
  const Held selected(CDC::FromHandle(dc.get())->GetCurrentObject(CDC::c_bitmap), bitmap.get(),
                      [&](HBITMAP drawnOn) { SelectObject(dc.get(), drawnOn); });
  RECT whole{0, 0, header.width, header.height};
  // What the object leaves undrawn keeps the key colour.
  FillRect(dc.get(), &whole, m_keyColor);
  if (!Print(dc.get(), &whole)) return StoredImage();
  return ImageOf(bitmap.get(), static_cast<const std::uint8_t*>(pixels), header.width);
}

GRxImage* KWxOleImageProvider::ImageOf(HostBitmap* bitmap, const std::uint8_t* pixels, std::int32_t width) {
  std::unique_ptr<GRxImage> image(m_factory->CreateImage());
  image->FillFromBitmap(bitmap, m_keyColor, 0);
  if (m_bTransparent) {
    // The height is positive, so the bitmap's rows run from the bottom up and the first row in
    // memory is the lowest. With a width of 100 the pixel starts at byte 297.
    const std::uint8_t* lowerRight = pixels + 3 * (width - 1);  // blue, green, red
    image->SetTransparentColor({lowerRight[2] / 255.0f, lowerRight[1] / 255.0f, lowerRight[0] / 255.0f, 1});
  }
  return image.release();
}

GRxImage* KWxOleImageProvider::StoredImage() {
  IStream* stream = nullptr;
  CreateStreamOnHGlobal(nullptr, true, &stream);
  const HRESULT result = FWxOleUtil::GetStreamFromProperty(RSe::DatabaseOf(m_pNode), stream, m_pNode->GetItemId());
  const Released<IStream> held(stream);
  // Without a stored picture the caller gets a new image from the factory, not null. The stream is
  // read before held releases it, which also frees its memory.
  return result >= 0 && stream ? GetImageFromStream(stream, m_bTransparent) : m_factory->CreateImage();
}
