/*
 * Holds how a part is drawn, boils it down to a key for comparing drawings, and stores and dumps
 * it. The two styles are references that may lead nowhere, so a copy of the face style's material
 * is kept beside them: SetPartMaterial and Load fill it, and GetPartMaterialCache falls back on
 * it. The styles are stored through the field table, the material and the draw mode through Save
 * and Load, which must agree on their order.
 */
#include "bodydl/engine/PMxPartDrawAttr.h"

#include "framework/core/Registry.h"
#include "host/platform/CStringArray.h"
#include "host/runtime/RSeSegment.h"
#include "host/scene/view/TGxXMLContext.h"

#include <string_view>

// What is written of the material depends on the style, so these steps are written out.
template <>
struct RSeRow<PMxPartDrawAttr> {
  using Parent = TGxOccSpecAttribute;
  using Embedded = std::tuple<GRxMaterial>;
  static constexpr UTxLiteralStr name = u"PMxPartDrawAttr";
  static constexpr std::uint16_t version = 3;
  static constexpr std::tuple fields{RSeField(&PMxPartDrawAttr::m_faceStyle), RSeField(&PMxPartDrawAttr::m_edgeStyle)};
  static constexpr auto Save = &PMxPartDrawAttr::Save;
  static constexpr auto Load = &PMxPartDrawAttr::Load;
  static constexpr auto Clone = &PMxPartDrawAttr::Clone;
};
RSE_REGISTER(PMxPartDrawAttr)

PMxPartDrawAttr::PMxPartDrawAttr(const RSeRef<FWxRenderingStyle>& faceStyle, const RSeRef<FWxRenderingStyle>& edgeStyle,
                                 PMxPartRoleAttr::ERole)
    : m_faceStyle(faceStyle), m_edgeStyle(edgeStyle) {}

// A reference that is set but has no target comes back empty, so callers need to test for one kind
// of missing style.
static RSeRef<FWxRenderingStyle> OrEmpty(const RSeRef<FWxRenderingStyle>& style) {
  return style.HasTarget() ? style : RSeRef<FWxRenderingStyle>();
}

RSeRef<FWxRenderingStyle> PMxPartDrawAttr::GetPartMaterial() const { return OrEmpty(m_faceStyle); }

RSeRef<FWxRenderingStyle> PMxPartDrawAttr::GetEdgeMaterial() const { return OrEmpty(m_edgeStyle); }

void PMxPartDrawAttr::SetPartMaterial(const RSeRef<FWxRenderingStyle>& style) {
  m_faceStyle = style;
  // Without a target the material last known stays, although the reference has changed.
  if (const FWxRenderingStyle* shown = style.GetTarget()) m_material = shown->GetRenderAttributes();
}

const GRxMaterial& PMxPartDrawAttr::GetPartMaterialCache() const {
  return m_faceStyle.IsLoaded() ? m_faceStyle->GetRenderAttributes() : m_material;
}

// Transient styles are copies, one for each node that shows them, and are told apart by what they say.
static std::uint64_t KeyOf(const RSeRef<FWxRenderingStyle>& style) {
  // Styles outside the transient segment, and those not loaded, are keyed by the reference itself,
  // so the key does not look into them.
  if (!style.IsLoaded() || style.GetTargetSegment() != RSe::TransientSegment()) return style.Value();
  const GRxMaterial& material = style->GetRenderAttributes();
  // Hashes the raw bytes: two materials give the same key for sure only if every byte agrees. The
  // name is mixed in, so equal colours under different names normally differ.
  const std::string_view colors(reinterpret_cast<const char*>(&material), sizeof material);
  return std::hash<std::string_view>()(colors) ^ std::hash<std::u16string_view>()(style->GetStyleName());
}

std::uint64_t PMxPartDrawAttr::DrawingKey() const {
  const TGxScenePath* occurrence = const_cast<PMxPartDrawAttr*>(this)->GetOccurrencePath();
  const std::uint64_t faces = KeyOf(m_faceStyle);
  // All values are widened to 64 bits, so the array has no padding that could bring stray bytes
  // into the hash.
  const std::uint64_t values[] = {faces,
                                  m_edgeStyle == m_faceStyle ? faces : KeyOf(m_edgeStyle),
                                  static_cast<std::uint64_t>(m_drawMode),
                                  static_cast<std::uint64_t>(m_level),
                                  static_cast<std::uint64_t>(GetPriority().value),
                                  IsDocSpecific(),
                                  occurrence && !occurrence->Empty()};
  // The lowest bit is set so that the key cannot be 0: a hash of 6 becomes 7, and one of 0 becomes
  // 1.
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(values), sizeof values}) | 1;
}

// --- Storage ---------------------------------------------------------------------------------------------------------

void PMxPartDrawAttr::Save(RSeStream& stream) {
  const FWxRenderingStyle* style = m_faceStyle.GetTarget();
  // Without a style a default material is written, so that the draw mode still follows a material,
  // as Load expects.
  RSeCodec<GRxMaterial>::Save(style ? style->GetRenderAttributes() : GRxMaterial(), stream);
  stream.Write(static_cast<std::uint32_t>(m_drawMode));
}

void PMxPartDrawAttr::Load(RSeStream& stream) {
  const std::uint16_t stored = stream.GetMetaContext().GetMT()->Version();
  // Documents before version 3 have no draw mode and get this one; those before version 2 have no
  // material either.
  std::uint32_t mode = Shaded;
  if (stored >= 2) RSeCodec<GRxMaterial>::Load(m_material, stream);
  if (stored >= 3) stream.Read(mode);
  // Any stored number but 1 ends as Shaded, so a 7 cannot become an enumerator that does not
  // exist.
  m_drawMode = mode == WireFrame ? WireFrame : Shaded;
}

UTxResult PMxPartDrawAttr::Clone(PMxPartDrawAttr* target, RSeCloneCommander*) {
  target->m_material = m_material;
  target->m_drawMode = m_drawMode;
  // The level is not stored, but a clone made in memory keeps it.
  target->m_level = m_level;
  return {};
}

// --- Dumps -----------------------------------------------------------------------------------------------------------

namespace {

WString NameOf(const RSeRef<FWxRenderingStyle>& style) {
  const FWxRenderingStyle* target = style.GetTarget();
  return target ? target->GetStyleName() : WString(u"(none)");
}

}  // namespace

void PMxPartDrawAttr::Dump_Attributes(RSeDumpAttrs& attrs) {
  // Indexed by EAttrLevel, so the order must follow that of the enumerators.
  static constexpr const char16_t* levels[] = {u"Occurrence", u"Body", u"ShouldIgnore"};
  TGxOccSpecAttribute::Dump_Attributes(attrs);
  if (m_faceStyle.HasTarget()) attrs.AddAttr(u"FaceStyle", NameOf(m_faceStyle));
  if (m_edgeStyle.HasTarget()) attrs.AddAttr(u"EdgeStyle", NameOf(m_edgeStyle));
  if (m_drawMode == Shaded || m_drawMode == WireFrame)
    attrs.AddAttr(u"DrawMode", m_drawMode == WireFrame ? u"WireFrame" : u"Shaded");
  // Checked at both ends before it serves as an index; a level outside the names is left out of
  // the dump.
  if (m_level >= 0 && m_level < std::ssize(levels)) attrs.AddAttr(u"AttrLevel", levels[m_level]);
}

void PMxPartDrawAttr::AddToDump(CStringArray& lines) {
  TGxOccSpecAttribute::AddToDump(lines);
  lines.Add(u"render style");
  lines.Add(NameOf(m_faceStyle));
}

void PMxPartDrawAttr::AddToXML(TGxXMLContext* xml) const {
  const auto level = xml->Level(u"attr", u"PMxPartDrawAttr");
  xml->nextIsBase();
  TGxOccSpecAttribute::AddToXML(xml);
  const auto member = xml->NewElement(u"member");
  xml->Attribute(u"name", u"m_rFaceStyle");
  xml->Text(NameOf(m_faceStyle));
}
