/*
 * Passes requests to draw, measure or place a model object on to the display-list item it refers
 * to. The reference is resolved anew in each call, and a missing item means nothing drawn or an
 * empty box.
 */
#include "host/scene/lists/TGxDLModelProxy.h"

#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/view/TGxFields.h"

RSE_REGISTER_PLAIN(TGxModelProxy, RSeCountedObj)
RSE_REGISTER_FIELDS(TGxDLModelProxy, TGxModelProxy, RSeField(&Self::m_item))

void TGxDLModelProxy::Draw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  if (TGxDisplayListItem* item = m_item.GetTarget()) item->DrawInContext(graphics, attributes);
}

BBox TGxDLModelProxy::BoundingBox() {
  TGxDisplayListItem* item = m_item.GetTarget();
  return item ? item->BoundingBox() : BBox();
}

bool TGxDLModelProxy::GetNetXform(OlGeMatrix3d& matrix) {
  TGxDisplayListItem* item = m_item.GetTarget();
  if (!item) return false;
  matrix = OlGeMatrix3d::kIdentity;
  // Starts at the item's parent, so a transform of the item itself is not included. Going
  // outwards, each list multiplies from the left: with inner A and outer B the result is B * A,
  // which applies A first.
  for (TGxDisplayList* list = item->GetParent().GetTarget(); list; list = list->GetParent().GetTarget())
    if (const OlGeMatrix3d* transform = list->GetTransform()) matrix = *transform * matrix;
  return true;
}

void TGxDLModelProxy::AddToDump(CStringArray& lines) { lines.Add(GetMeta()->Name()); }

void TGxDLModelProxy::AddToXML(TGxXMLContext* xml) const { xml->Level(u"proxy", u"TGxDLModelProxy"); }

void TGxDLModelProxy::Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) {
  TGxModelProxy::Dump_Children(kind, name, children);
  if (TGxDisplayListItem* item = kind == AllChildren ? m_item.GetTarget() : nullptr) children.push_back(item);
}
