#pragma once

#include "host/platform/CRect.h"

class CFrameWnd;
class CWnd;
using HWND = CWnd*;  // compared and looked up; only the functions here follow it

// A window: its inner rectangle and the frame around it. Windows live in HostState.
class CWnd {
 public:
  HWND m_hWnd = this;

  CWnd(const CRect& client, CFrameWnd* frame) : m_client(client), m_frame(frame) {}
  CWnd(const CWnd&) = delete;
  CWnd& operator=(const CWnd&) = delete;

  static CWnd* FromHandle(HWND window);  // null for a handle that belongs to no window

  CFrameWnd* GetParentFrame() const { return m_frame; }  // null without one
  const CRect& Client() const { return m_client; }

 private:
  CRect m_client;
  CFrameWnd* m_frame;
};

class CFrameWnd : public CWnd {
  using CWnd::CWnd;
};

HWND AddWindow(const CRect& client, HWND frame = nullptr);
CRect GetClientRect(HWND window);  // empty for an unknown one
