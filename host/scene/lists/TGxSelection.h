/*
 * Carries a picked item and its point from the constructor to whoever asks; it has no setters.
 */
#pragma once

#include "host/geometry/OlGePoint3d.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

class TGxDisplayListItem;

// What a pick found. Derived classes say more.
class TGxSelection : public RSeCountedObj {
  RSE_CLASS(TGxSelection)
 public:
  TGxSelection() = default;
  // Hands the stream to the base alone: item and point keep their defaults here.
  explicit TGxSelection(const RSeStream* stream) : RSeCountedObj(stream) {}
  TGxSelection(RSeRef<TGxDisplayListItem> item, const OlGePoint3d& point) : m_item(item), m_point(point) {}

  RSeRef<TGxDisplayListItem> GetItem() const { return m_item; }  // may be empty
  const OlGePoint3d& GetPoint() const { return m_point; }

 private:
  RSeRef<TGxDisplayListItem> m_item;
  OlGePoint3d m_point;
};
