/*
 * Stores the attributes that change how one occurrence of a sketch looks. The graphics attribute
 * has no table of fields, so its Save and Load must name the same values in the same order and
 * width, and a new member has to be added to both and to Clone. The text style attribute refers to
 * a node or a sketch and looks its manager up through them at each call.
 */
#include "sketchnodes/sketch/SketchAttributes.h"

#include "framework/core/Registry.h"
#include "host/framework/services/IFxStandardUtil.h"

#include <algorithm>
#include <vector>

KWTG_REGISTER_BOOL_ATTR(KWxSketchNodeVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWxSketch3dNodeVisAttribute, TGxOccSpecAttribute)
KWTG_REGISTER_BOOL_ATTR(KWxSketchDimsVisAttribute, TGxOccSpecAttribute)

// Colour and line style are stored number by number, not as the embedded values that they are elsewhere.
template <>
struct RSeRow<KWxOccGraphicsAttribute> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"KWxOccGraphicsAttribute";
  static constexpr std::uint32_t flags = c_storedWithIdentity;
  static constexpr auto Save = &KWxOccGraphicsAttribute::Save;
  static constexpr auto Load = &KWxOccGraphicsAttribute::Load;
  static constexpr auto Clone = &KWxOccGraphicsAttribute::Clone;
};
RSE_REGISTER(KWxOccGraphicsAttribute)

template <>
struct RSeRow<KWxTextStyleMgrAttribute> {
  using Parent = TGxAttribute;
  static constexpr UTxLiteralStr name = u"KWxTextStyleMgrAttribute";
  static constexpr std::uint32_t flags = c_storedWithIdentity;
  // The node is not stored, so a loaded attribute finds its manager through the sketch.
  static constexpr std::tuple fields{RSeField(&KWxTextStyleMgrAttribute::m_sketch)};
  static constexpr auto Clone = &KWxTextStyleMgrAttribute::Clone;
};
RSE_REGISTER(KWxTextStyleMgrAttribute)

void KWxOccGraphicsAttribute::Save(RSeStream& stream) {
  const auto write = [&](const auto&... values) { (stream.Write(values), ...); };
  const GRxLineStyle& line = m_lineStyle;
  // The count has 16 bits, and the same clamped number governs the array write below: of 70000
  // dashes, 65535 are counted and stored.
  const auto dashes = static_cast<std::uint16_t>(std::min<std::size_t>(line.dashes.size(), UINT16_MAX));
  write(m_color.red, m_color.green, m_color.blue, m_color.alpha);
  write(line.pattern, line.width, line.factor, line.bits, static_cast<std::uint16_t>(line.definition), dashes);
  stream.Write(line.dashes.data(), dashes);
  write(line.spare1, line.scale, line.spare2, line.spare3);
  // InferenceScope is left out of the document but stays set in memory, and Clone does copy it.
  write(static_cast<std::uint32_t>(m_flags & ~InferenceScope), m_clientId);
}

// Not through SetCustomPattern, which would make every pattern a custom one.
void KWxOccGraphicsAttribute::Load(RSeStream& stream) {
  const auto read = [&](auto&... values) { (stream.Read(values), ...); };
  GRxLineStyle& line = m_lineStyle;
  // Both are stored with 16 bits. The definition goes through a local to SetLineDefinition, and
  // the count has to be known before the dashes are read.
  std::uint16_t definition, dashes;
  read(m_color.red, m_color.green, m_color.blue, m_color.alpha);
  read(line.pattern, line.width, line.factor, line.bits, definition, dashes);
  line.SetLineDefinition(definition);
  stream.Read(line.dashes, dashes);
  read(line.spare1, line.scale, line.spare2, line.spare3);
  read(m_flags, m_clientId);
}

UTxResult KWxOccGraphicsAttribute::Clone(KWxOccGraphicsAttribute* target, RSeCloneCommander*) {
  target->m_color = m_color;
  target->m_lineStyle = m_lineStyle;
  target->m_flags = m_flags;
  target->m_clientId = m_clientId;
  return {};
}

KWxTextStyleMgrAttribute::KWxTextStyleMgrAttribute(const TGxAttributePriority& priority, RSeRef<SCxSketchNode> node)
    : m_node(node) {
  SetPriority(priority);
}

TGxTextStyleManager* KWxTextStyleMgrAttribute::GetTextStyleManager() {
  // The node comes first, and the sketch serves when there is none. Callers get null where the
  // service is missing.
  const RSeRef<RSeIDed> owner = m_node.HasTarget() ? RSeRef<RSeIDed>(m_node) : RSeRef<RSeIDed>(m_sketch);
  auto* standard = RSe::Service<IFxStandardUtil>(owner);
  return standard ? standard->GetTextStyleManager(owner) : nullptr;
}

UTxResult KWxTextStyleMgrAttribute::Clone(KWxTextStyleMgrAttribute* target, RSeCloneCommander* commander) {
  // The node is not among the fields of the row, so the copy gets it here.
  commander->CloneRef(m_node, target->m_node);
  return {};
}
