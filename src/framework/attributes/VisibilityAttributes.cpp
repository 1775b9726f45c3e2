/*
 * Registers the attributes that say whether and how opaquely nodes show, and writes the user's
 * choice onto nodes. That choice lives in two values that are set together: the flag, and a
 * priority that ranks it against other attributes. ShowNode changes the node's own attribute in
 * place through Show, or attaches a new one built with the same pair of priorities. The rest are
 * constructors that pass a priority on, and dumps.
 */
#include "framework/attributes/VisibilityAttributes.h"

#include "framework/attributes/NodeAttributes.h"
#include "framework/core/Describe.h"
#include "framework/core/Registry.h"
#include "host/platform/CStringArray.h"

RSE_REGISTER_FIELDS(KWxUserVisibilityAttr, TGxSceneVisibilityAttr,
                    RSeField(&Self::m_overridesVisibility).Named(u"OverrideVisibility").NotCloned(),
                    RSeField(&Self::m_previousVisibility).Named(u"PreviousVisibilityVal").NotCloned())
RSE_REGISTER_PLAIN(AGxVisibilityAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_PLAIN(KWxLegallyVisibleAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_TRANSIENT(KWxBodyVisibilityAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_TRANSIENT(KWxSubstituteWeldVisibilityAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_TRANSIENT(AMxLegacySysCompVisibilityAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_TRANSIENT(SCxSketchDimensionVisibilityAttr, TGxSceneVisibilityAttr)
RSE_REGISTER_FIELDS(KWxBodyTransparencyAttr, TGxOccSpecAttribute, RSeField(&Self::m_transparency),
                    RSeField(&Self::m_override))
RSE_REGISTER_FIELDS(KWxOpacityAttr, TGxAttribute, RSeField(&Self::m_isOpaque).Named(u"Opaque").NotCloned())

KWxUserVisibilityAttr::KWxUserVisibilityAttr(const TGxAttributePriority& priority, bool visible)
    : TGxSceneVisibilityAttr(visible), m_previousPriority(priority) {
  // The priority is kept twice; Show later replaces the one set here and leaves m_previousPriority
  // as it was.
  SetPriority(priority);
}

// Picks the priority that Show would pick by default: true gives -1, false gives 1.
KWxUserVisibilityAttr::KWxUserVisibilityAttr(bool visible)
    : KWxUserVisibilityAttr(visible ? c_shown : c_hidden, visible) {}

void KWxUserVisibilityAttr::ShowNode(TGxSceneNode& node, bool visible) {
  const SmartPtr<KWxUserVisibilityAttr> own = FindAttr<KWxUserVisibilityAttr>(node);
  // The new attribute gets flag and priority from its constructor, so neither Show nor the
  // notification below runs for it.
  if (!own) return node.AttachAttribute(RSe::New<KWxUserVisibilityAttr>(&node, visible));
  Show(*own, visible);
  node.NotifyAttributeChanged(*own);
}

// priorityToHide counts only when hiding: false with 4 sets priority 4, true with 4 still sets -1.
void KWxUserVisibilityAttr::Show(TGxSceneVisibilityAttr& attribute, bool visible, std::int32_t priorityToHide) {
  attribute.SetVisibility(visible);
  attribute.SetPriority(visible ? c_shown : priorityToHide);
}

// Asks the node's own stack alone, so a node hidden by an attribute further up still counts as
// visible here.
bool KWxUserVisibilityAttr::IsNodeUserVisible(const RSeRef<TGxSceneNode>& node) {
  const TGxSceneNode* target = node.GetTarget();
  const SmartPtr<KWxUserVisibilityAttr> own = target ? FindAttr<KWxUserVisibilityAttr>(*target) : nullptr;
  return !own || own->IsVisible();
}

void KWxUserVisibilityAttr::Dump_Attributes(RSeDumpAttrs& attrs) {
  DumpLevel(this, attrs);
  attrs.AddAttr(u"PreviousPriorityVal", m_previousPriority.value);
}

void KWxUserVisibilityAttr::AddToXML(TGxXMLContext* xml) const { XmlLevel(this, xml); }

KWxBodyVisibilityAttr::KWxBodyVisibilityAttr(const TGxAttributePriority& priority, bool visible)
    : TGxSceneVisibilityAttr(visible) {
  SetPriority(priority);
}

KWxLegallyVisibleAttr::KWxLegallyVisibleAttr(const TGxAttributePriority& priority, bool visible)
    : TGxSceneVisibilityAttr(visible) {
  SetPriority(priority);
}

// Calls TGxOccSpecAttribute, the C++ base, and not the registered parent, from which the class
// does not derive.
void SCxSketchDimensionVisibilityAttr::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxOccSpecAttribute::Dump_Attributes(attrs);
  attrs.AddAttr(u"Visible", m_isVisible);
}

KWxBodyTransparencyAttr::KWxBodyTransparencyAttr(const TGxAttributePriority& priority, float transparency)
    : m_transparency(transparency) {
  SetPriority(priority);
}

void KWxBodyTransparencyAttr::Dump_Attributes(RSeDumpAttrs& attrs) {
  TGxOccSpecAttribute::Dump_Attributes(attrs);
  attrs.AddAttr(u"alpha", static_cast<double>(m_transparency), 3);
  attrs.AddAttr(u"Alpha Override", m_override);
}

// Adds name and value as alternate lines, so their order matters. Reads through the virtual
// getters, where Dump_Attributes reads the members.
void KWxBodyTransparencyAttr::AddToDump(CStringArray& lines) {
  TGxOccSpecAttribute::AddToDump(lines);
  lines.Add(u"alpha");
  lines.Add(Format(u"%f", static_cast<double>(GetTransparency())));
  lines.Add(u"Alpha Override");
  lines.Add(GetOverride() ? u"true" : u"false");
}

void KWxOpacityAttr::Dump_Attributes(RSeDumpAttrs& attrs) { DumpLevel(this, attrs); }
