#pragma once

#include "host/geometry/BBox.h"
#include "host/runtime/RSeRef.h"
#include "host/runtime/SmartPtr.h"

class CStringArray;
class TGxDisplayListItem;
class TGxGraphicsContext;
class TGxPrimAttrCtx;
class TGxXMLContext;

// Something in a scene that leads back to a model object.
class TGxModelProxy : public RSeCountedObj {
  RSE_CLASS(TGxModelProxy)
 public:
  TGxModelProxy() = default;
  explicit TGxModelProxy(const RSeStream* stream) : RSeCountedObj(stream) {}
};

// Leads from a display-list item, often a whole list, to its model object. The item counts its proxy; the proxy only
// refers to the item, which it may lack. Derived classes are small values, copied freely.
class TGxDLModelProxy : public TGxModelProxy {
  RSE_CLASS(TGxDLModelProxy)
 public:
  TGxDLModelProxy() = default;
  explicit TGxDLModelProxy(const RSeStream* stream) : TGxModelProxy(stream) {}

  virtual void Bind() {}  // makes sure of the model object
  virtual void Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
  virtual BBox BoundingBox();  // the item's; empty without item
  virtual void SetDisplayListItem(RSeRef<TGxDisplayListItem> item) { m_item = item; }
  virtual RSeRef<TGxDisplayListItem> GetDisplayListItem() { return m_item; }

  // From the item to the outermost list: the product of the transforms of the lists above. False without item.
  virtual bool GetNetXform(OlGeMatrix3d& matrix);

  virtual void AddToDump(CStringArray& lines);
  virtual void AddToXML(TGxXMLContext* xml) const;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;

 private:
  RSeRef<TGxDisplayListItem> m_item;
};
