#pragma once

#include "host/platform/Ole.h"
#include "host/runtime/RSeRef.h"

#include <cstdint>
#include <vector>

class RSeDatabase;

// An object of another application that is embedded in a document. The document keeps its picture, for where that
// application is missing.
class FWxOleClientItem : public RSeIDed {
  RSE_CLASS(FWxOleClientItem)
 public:
  explicit FWxOleClientItem(std::uint32_t id) : m_id(id) {}
  explicit FWxOleClientItem(const RSeStream* stream) : RSeIDed(stream) {}

  std::uint32_t Id() const { return m_id; }  // in its document, from 1

  const std::vector<std::uint8_t>& Picture() const { return m_picture; }  // PNG or JPEG; may be empty
  void SetPicture(std::vector<std::uint8_t> picture) { m_picture = std::move(picture); }

  CRect Position() const { return {m_left, m_top, m_right, m_bottom}; }  // in thousandths of the model's unit
  void SetPosition(const CRect& position);

 private:
  std::uint32_t m_id = 0;
  std::vector<std::uint8_t> m_picture;
  std::int32_t m_left = 0, m_top = 0, m_right = 0, m_bottom = 0;
};

// The embedded objects of documents. Each document has its own, in a segment that is made with the first.
struct FWxOleUtil {
  static FWxOleClientItem& AddItem(RSeDatabase& document);
  static FWxOleClientItem* FindItem(RSeDatabase* document, std::uint32_t itemId);  // null when there is none

  static WString StorageName(std::uint32_t itemId);

  // What draws the item from now on; it stays the caller's. Null: nothing does. Not stored.
  static void SetViewObject(RSeDatabase& document, std::uint32_t itemId, IViewObject* object);

  // Writes the item's stored picture to the stream; fails when there is none.
  static HRESULT GetStreamFromProperty(RSeDatabase* document, IStream*& stream, std::uint32_t itemId);
};
