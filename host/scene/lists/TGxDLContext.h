#pragma once

class TGxGraphicsContext;
class TGxPrimAttrCtx;

// What a request about a display list may ask: the view, and the attributes in force. Both may be null.
class TGxDLContext {
 public:
  TGxDLContext(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes)
      : m_graphics(graphics), m_attributes(attributes) {}

  TGxGraphicsContext* GetGraphicsContext() const { return m_graphics; }
  TGxPrimAttrCtx* GetPrimAttrCtx() const { return m_attributes; }

 private:
  TGxGraphicsContext* m_graphics;
  TGxPrimAttrCtx* m_attributes;
};
