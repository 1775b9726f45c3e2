#pragma once

#include "host/graphics/images/GRxFrame.h"
#include "host/platform/CDC.h"
#include "host/utility/WString.h"

struct GRxColor;

// A picture that a draw target draws into in place of the screen. Whoever holds it when drawing has ended deletes it.
class GRxOffScreen {
 public:
  GRxOffScreen(const CRect& place, const GRxColor& background);
  virtual ~GRxOffScreen() = default;

  // The pixels on the screen that it stands for; may be changed without touching the picture.
  CRect GetRect() const { return m_rect; }
  void SetRect(const CRect& rect) { m_rect = rect; }

  // With the picture as it is now for its current bitmap. Both belong to the off-screen.
  CDC* GetDC();
  bool SaveBitmap(const WString& path) const;  // PNG or JPEG, by the extension

  GRxFrame frame;

 private:
  CRect m_rect;
  HostBitmap m_bitmap;
  CDC m_dc;
};
