#pragma once

#include "framework/core/Export.h"
#include "host/scene/lists/TGxDisplayList.h"

class TGxRenderContext;

// The ids by which a drawing marks items that only the screen shows.
struct SheetItemId {
  static constexpr std::uint32_t Boundary = static_cast<std::uint32_t>(-2);  // the edge of the paper
  static constexpr std::uint32_t Construction = static_cast<std::uint32_t>(-666);
};

// Does the device leave such items out?
KWTG_API bool ShowsOnlyTheDrawing(const TGxRenderContext* context);

// Keeps construction items out of their lists for as long as it lives. Each then goes back behind the other items of
// the list that it came from.
class KWTG_API WithheldItems {
 public:
  WithheldItems() = default;
  WithheldItems(const WithheldItems&) = delete;
  WithheldItems& operator=(const WithheldItems&) = delete;
  ~WithheldItems();

  void TakeFrom(TGxDisplayList& list);  // and from all lists below
  bool IsEmpty() const { return m_taken.empty(); }

 private:
  struct OfList {
    RSeRef<TGxDisplayList> list;
    std::vector<TGxDisplayList::Taken> items;  // never empty
  };
  std::vector<OfList> m_taken;
};
