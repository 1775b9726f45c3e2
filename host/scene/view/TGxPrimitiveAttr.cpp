/*
 * Gives attributes their defaults for comparing, describing and coming into force. Apply and
 * UnApply only pass on to the context, and leaving names no attribute, so the calls have to nest.
 */
#include "host/scene/view/TGxPrimitiveAttr.h"

#include "host/scene/view/TGxFields.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

RSE_REGISTER_FIELDS(TGxPrimitiveAttr, RSeCountedObj, RSeField(&Self::m_priority).Named(u"Priority"))

void TGxPrimitiveAttr::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  TGxFieldsToDump(*this, lines);
}

// Compares no values, so classes that hold some have to compare them in an override.
bool TGxPrimitiveAttr::operator==(TGxPrimitiveAttr& other) {
  return GetPrimitiveType() == other.GetPrimitiveType() && GetMeta() == other.GetMeta();
}

void TGxPrimitiveAttr::AddToXML(TGxXMLContext* xml) const {
  const auto level = xml->Level(u"attr", u"TGxPrimitiveAttr");
  TGxFieldsToXML(*this, *xml);
}

void TGxPrimitiveAttr::Apply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  if (context) context->Enter(this, target);
}

void TGxPrimitiveAttr::UnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) {
  if (context) context->Leave(target);
}
