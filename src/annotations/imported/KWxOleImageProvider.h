#pragma once

#include "framework/core/Export.h"
#include "host/graphics/images/GRxImageProvider.h"

class KWxOleImageNode;
struct HostBitmap;

// The picture of a node's embedded object: as that draws itself, or else as the document has stored it.
class KWTG_API KWxOleImageProvider : public GRxImageProvider {
 public:
  explicit KWxOleImageProvider(KWxOleImageNode* node);  // which owns it

  bool Print(HDC handle, RECT* bounds) override;  // false when the object cannot draw
  GRxImage* CreateImage() override;               // null for an absurd size; blank without any picture

 private:
  GRxImage* ImageOf(HostBitmap* bitmap, const std::uint8_t* pixels, std::int32_t width);
  GRxImage* StoredImage();

  KWxOleImageNode* m_pNode;
  bool m_bTransparent;
  std::uint32_t m_keyColor = 0x030201;  // where it remains, the object has drawn nothing
};
