#pragma once

#include "host/platform/CRect.h"

#include <cstdint>

class CWnd;
using HWND = CWnd*;

// What a device shows apart from the model. Owned by its device.
struct GRxDeviceState {
  std::uint32_t value = 0;  // not 0: no construction items, no boundary of the sheet, mostly no paper
  bool output = false;      // hides the borders of views
};

// What a draw target draws on: a printer, a file, or a display.
class GRxDevice {
 public:
  enum EKind : std::int32_t {
    Default = 0,
    PushesViews = 1,      // saves the target's state around each drawing view
    BlackLines = 2,       // and no clipping to the sheet
    OwnRasterQuality = 3  // asks the target how finely to render a sheet's pictures
  };

  virtual ~GRxDevice() = default;
  virtual std::int32_t GetKind() { return m_kind; }
  void SetKind(std::int32_t kind) { m_kind = kind; }

  // True: one pass over everything, the clip rectangle moved by the origin of the tile being drawn.
  bool IsTiledOutput() const { return m_tiled; }
  void SetTiledOutput(bool tiled) { m_tiled = tiled; }

  GRxDeviceState* GetState() { return &m_state; }

 private:
  std::int32_t m_kind = Default;
  bool m_tiled = false;
  GRxDeviceState m_state;
};

// A rectangle of pixels, in a window or in memory.
class GRxDisplay : public GRxDevice {
 public:
  explicit GRxDisplay(const CRect& rect, HWND window = nullptr) : m_rect(rect), m_window(window) {}
  const CRect& GetRect() const { return m_rect; }
  HWND GetWindow() const { return m_window; }  // null in memory
  void SetWindow(HWND window) { m_window = window; }

 private:
  CRect m_rect;
  HWND m_window;
};
