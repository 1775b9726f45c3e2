#pragma once

#include "host/framework/model/DrawingObjects.h"
#include "host/framework/model/EmblemObjects.h"
#include "host/platform/Ole.h"

// What whoever receives the drawing calls of a sheet, as an exporter does, may ask about the thing that is being drawn.
// GRxLogicalContext::GetInterface leads to one of these, and QueryInterface with `c_id` tells which. They are valid
// until that context is unapplied. Answers are S_OK, E_FAIL, or E_POINTER for a null pointer; texts are the caller's.

struct _IRxAnnotationInstanceLogicalContext : IUnknown {
  static constexpr IID c_id{0x5960143B, 0x3AAC, 0x47E0, {0x92, 0x88, 0xE5, 0x50, 0xB0, 0x39, 0x5B, 0xCF}};
  virtual HRESULT GetText1(BSTR* text) = 0;
  virtual HRESULT GetText2(BSTR* text) = 0;
  virtual HRESULT GetViewScale(double* scale) = 0;  // of the view that holds the annotation
};

struct _IRxDrawingViewLogicalContext : IUnknown {
  static constexpr IID c_id{0xCE91E587, 0xB6EE, 0x4728, {0xA1, 0xE5, 0xC8, 0x4E, 0x73, 0x60, 0x3C, 0x65}};
  virtual HRESULT GetBrowserName(BSTR* name) = 0;
  virtual HRESULT GetUniqueName(BSTR* name) = 0;     // the same as long as the node lives
  virtual HRESULT GetViewValue5(double* scale) = 0;  // the five of HiddenLineView::GetViewInfo
  virtual HRESULT GetViewValue1(double* value) = 0;
  virtual HRESULT GetViewValue2(double* value) = 0;
  virtual HRESULT GetViewValue4(double* value) = 0;
  virtual HRESULT GetViewValue3(double* value) = 0;
  virtual HRESULT GetViewInstance(RSeRef<DLxViewInstance>* view) = 0;
};

struct _IRxSectionViewCutterLogicalContext : IUnknown {
  static constexpr IID c_id{0xF36368A4, 0x2519, 0x4AEE, {0x8B, 0xC2, 0x3C, 0xAD, 0x87, 0xA6, 0xEE, 0xD5}};
  virtual HRESULT GetInstance(RSeRef<DLxAnnotationInstance>* cutter) = 0;
};

struct _IRxDetailViewCalloutLogicalContext : IUnknown {
  static constexpr IID c_id{0xE5055293, 0x5CCF, 0x4A14, {0x9B, 0x8F, 0x35, 0x6B, 0x69, 0x67, 0x2A, 0x72}};
  virtual HRESULT GetInstance(RSeRef<DLxDetailViewCallout>* callout) = 0;
  virtual HRESULT GetParentScale(double* scale) = 0;
};

struct _IRxPartListLogicalContext : IUnknown {
  static constexpr IID c_id{0x987171D2, 0x8B1D, 0x467B, {0x80, 0x3B, 0xD7, 0x8D, 0x05, 0xB3, 0x41, 0x92}};
  virtual HRESULT GetInstance(RSeRef<DLxAnnotationInstance>* table) = 0;
};

// These two answer an empty reference for a node without emblem.

struct _IRxBalloonSymbolLogicalContext : IUnknown {
  static constexpr IID c_id{0xA8E3F695, 0x9839, 0x466E, {0x9B, 0x9F, 0x7C, 0x6E, 0x0C, 0x3D, 0x56, 0xDE}};
  virtual HRESULT GetInstance(RSeRef<DUxEmblem>* balloon) = 0;
};

struct _IRxHoleTagSymbolLogicalContext : IUnknown {
  static constexpr IID c_id{0x81D2B003, 0xD8B0, 0x4EC5, {0xA5, 0x9D, 0x0D, 0x62, 0x8D, 0x8C, 0x39, 0xAB}};
  virtual HRESULT GetInstance(RSeRef<DUxEmblem>* tag) = 0;
};

// These three fail then.

struct _IRxRevisionTagLogicalContext : IUnknown {
  static constexpr IID c_id{0xF4674F61, 0xA8D0, 0x48CB, {0x9B, 0xBF, 0x85, 0xA9, 0xE6, 0xA0, 0x29, 0xB7}};
  virtual HRESULT GetInstance(RSeRef<DUxEmblem>* tag) = 0;
};

struct _IRxRevisionTableLogicalContext : IUnknown {
  static constexpr IID c_id{0xA08D2C7C, 0x07ED, 0x4BFD, {0xAA, 0x74, 0x75, 0xE2, 0x80, 0xDB, 0x71, 0x07}};
  virtual HRESULT GetInstance(RSeRef<DUxEmblem>* table) = 0;
};

struct _IRxHoleTableLogicalContext : IUnknown {
  static constexpr IID c_id{0x54D1BA2D, 0x84AC, 0x4B71, {0xA4, 0xE2, 0x02, 0xB3, 0x79, 0x27, 0xBF, 0x84}};
  virtual HRESULT GetInstance(RSeRef<DUxEmblem>* table) = 0;
};
