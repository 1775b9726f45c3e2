#include "host/scene/lists/TGxDLModelProxy.h"

#include "host/scene/lists/TGxDisplayList.h"
#include "host/scene/view/TGxFields.h"

template <>
struct RSeRow<TGxModelProxy> {
  using Parent = RSeCountedObj;
  static constexpr UTxLiteralStr name = u"TGxModelProxy";
  static constexpr bool basePartOnly = true;
};
RSE_REGISTER(TGxModelProxy)

template <>
struct RSeRow<TGxDLModelProxy> {
  using Parent = TGxModelProxy;
  static constexpr UTxLiteralStr name = u"TGxDLModelProxy";
  static constexpr std::tuple fields{RSeField(&TGxDLModelProxy::m_item)};
};
RSE_REGISTER(TGxDLModelProxy)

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
