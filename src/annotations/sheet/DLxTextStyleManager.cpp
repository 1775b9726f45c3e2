/*
 * Gives each drawing its own fonts under ids that it chooses itself, and brings them into force
 * while its nodes draw. AddStyle hands out the ids and GetStyle looks them up, turning to the
 * scene manager's fonts for those it lacks. The attribute leads from the scene to the drawing's
 * manager, and PushDrawingTextStyles turns it into a primitive attribute on the node's stack.
 */
#include "annotations/sheet/DLxTextStyleManager.h"

#include "annotations/sheet/DLxDisplayListUtils.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/framework/model/ModelObjects.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/view/TGxDLNodePrimAttrStack.h"
#include "host/scene/view/TGxSceneManager.h"

#include <limits>
#include <utility>

RSE_REGISTER_FIELDS(DLxTextStyleManager, TGxTextStyleManager, RSeField(&Self::m_nextFontId))
RSE_REGISTER_FIELDS(DLxTextStyleMgrAttribute, TGxAttribute, RSeField(&Self::m_drawing))

EAddResult DLxTextStyleManager::AddStyle(std::int32_t, const GRxTextStyleTemplate& style) {
  std::int32_t id = -1;
  if (Exists(style, id)) return AlreadyThere;
  // If the counter is at 5 and ids 5 and 6 are taken, this tries 5, 6 and 7, adds the style as 7
  // and leaves the counter at 8.
  do id = GetNextFontID();
  while (GetStyleTemplate(id));  // a document may have left the counter behind
  return TGxTextStyleManager::AddStyle(id, style);
}

std::int32_t DLxTextStyleManager::GetNextFontID() {
  const bool isLast = m_nextFontId == std::numeric_limits<std::int32_t>::max();
  // Returns the present value and stores the next. After 2147483647 it goes back to 1, since
  // adding one more would overflow.
  return std::exchange(m_nextFontId, isLast ? 1 : m_nextFontId + 1);
}

GRxTextStyle* DLxTextStyleManager::GetStyle(std::int32_t id) {
  GRxTextStyle* own = TGxTextStyleManager::GetStyle(id);
  return own ? own : TGxSceneManager::Get()->GetTextStyleManager()->GetStyle(id);
}

TGxTextStyleManager* DLxTextStyleMgrAttribute::GetTextStyleManager() const {
  return DLxDisplayListUtils::GetTextStyleManager(m_drawing);
}

void DLxTextStyleMgrAttribute::AddToXML(TGxXMLContext* xml) const {
  XmlLevel(this, xml, [&] {
    if (const TGxTextStyleManager* styles = GetTextStyleManager()) styles->AddToXML(xml);
  });
}

SmartPtr<TGxPrimitiveAttr> NewTextStylesAttr(const TGxSceneNode& node, TGxTextStyleManager* styles) {
  // Views hold it, so a document that is saved while it is shown would store it.
  return RSe::New<TGxTextStyleManagerPrimAttr>(RSe::Unsaved(&node), styles, 1);
}

void PushDrawingTextStyles(const TGxSceneNode& node, TGxSceneContext* context, TGxDLNodePrimAttrStack* stack) {
  // Looks in the context, not on the node, so one attribute above serves all nodes below. Without
  // it nothing is pushed.
  const SmartPtr<DLxTextStyleMgrAttribute> attribute = FindAttr<DLxTextStyleMgrAttribute>(context);
  if (attribute && stack) stack->Push(NewTextStylesAttr(node, attribute->GetTextStyleManager()));
}
