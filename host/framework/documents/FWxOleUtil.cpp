/*
 * Keeps the OLE items of a document in one container, a root of the segment named by
 * c_segmentName, and reaches them by ids that start at 1. Container and segment are made when an
 * item or a view object first needs them, the root storage only with the first view object.
 * Looking something up creates nothing.
 */
#include "host/framework/documents/FWxOleUtil.h"

#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeRow.h"

// The items of a document, and the root storage that it has once one of them can draw.
class FWxOleContainer : public RSeIDed {
  RSE_CLASS(FWxOleContainer)
 public:
  FWxOleContainer() = default;
  explicit FWxOleContainer(const RSeStream* stream) : RSeIDed(stream) {}
  ~FWxOleContainer() override {
    if (!m_storage) return;
    // The document has to let go of the storage before the container gives up its reference, or it
    // would be left with a pointer to a released object.
    m_document->SetRootStorage(nullptr);
    m_storage->Release();
  }

  IStorage* StorageOf(RSeDatabase& document) {
    // m_document is set together with the storage, which is why the destructor may use it whenever
    // m_storage is there.
    if (!m_storage) {
      m_document = &document;
      m_storage = CreateRootStorage();
      document.SetRootStorage(m_storage);
    }
    return m_storage;
  }

  std::vector<RSeRef<FWxOleClientItem>> items;  // in the order of their ids

 private:
  RSeDatabase* m_document = nullptr;
  IStorage* m_storage = nullptr;
};

RSE_REGISTER_FIELDS(FWxOleContainer, RSeIDed, RSeField(&Self::items))
RSE_REGISTER_FIELDS(FWxOleClientItem, RSeIDed, RSeField(&Self::m_id), RSeField(&Self::m_picture),
                    RSeField(&Self::m_left), RSeField(&Self::m_top), RSeField(&Self::m_right),
                    RSeField(&Self::m_bottom))

void FWxOleClientItem::SetPosition(const CRect& position) {
  m_left = position.left;
  m_top = position.top;
  m_right = position.right;
  m_bottom = position.bottom;
}

static constexpr const char16_t* c_segmentName = u"OleSegment";

static FWxOleContainer* FindContainer(const RSeDatabase* document) {
  const RSeSegment* segment = document ? document->FindSegment(c_segmentName) : nullptr;
  // Only the last root is looked at, so the container has to stay the last one in its segment.
  return segment ? RSe::Cast<FWxOleContainer>(segment->Root(segment->Roots()).GetTarget()) : nullptr;
}

static FWxOleContainer& ContainerOf(RSeDatabase& document) {
  if (FWxOleContainer* found = FindContainer(&document)) return *found;
  RSeSegment* segment = document.FindSegment(c_segmentName);
  if (!segment) segment = document.CreateSegment(c_segmentName);
  auto* made = RSe::New<FWxOleContainer>(segment);
  segment->AddRoot(made);
  return *made;
}

FWxOleClientItem& FWxOleUtil::AddItem(RSeDatabase& document) {
  FWxOleContainer& container = ContainerOf(document);
  // The id is the position plus one: with two items present the new one gets 3 and lies at
  // items[2]. Removing or reordering items would break this.
  auto* item = RSe::New<FWxOleClientItem>(&container, static_cast<std::uint32_t>(container.items.size() + 1));
  container.items.emplace_back(item);
  return *item;
}

FWxOleClientItem* FWxOleUtil::FindItem(RSeDatabase* document, std::uint32_t itemId) {
  const FWxOleContainer* container = FindContainer(document);
  // Zero needs its own check, as it would pass the comparison with the size and then wrap around
  // in the subtraction.
  if (!container || itemId == 0 || itemId > container->items.size()) return nullptr;
  return container->items[itemId - 1].GetTarget();
}

WString FWxOleUtil::StorageName(std::uint32_t itemId) { return Format(u"Embedding %lu", itemId); }

void FWxOleUtil::SetViewObject(RSeDatabase& document, std::uint32_t itemId, IViewObject* object) {
  AddViewObject(ContainerOf(document).StorageOf(document), StorageName(itemId), object);
}

// Writes the item's picture into a stream that the caller provides, at its present position, and
// does not rewind it. A null stream gives E_POINTER; an unknown item or an empty picture gives
// E_FAIL with nothing written.
HRESULT FWxOleUtil::GetStreamFromProperty(RSeDatabase* document, IStream*& stream, std::uint32_t itemId) {
  if (!stream) return E_POINTER;
  const FWxOleClientItem* item = FindItem(document, itemId);
  if (!item || item->Picture().empty()) return E_FAIL;
  return stream->Write(item->Picture().data(), static_cast<std::uint32_t>(item->Picture().size()), nullptr);
}
