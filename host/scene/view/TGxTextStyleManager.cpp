/*
 * Keeps text styles in a map ordered by number, which also sets the order of dumps and XML. To the
 * stream a style is just its template: saving writes the template's values one by one, and loading
 * builds a new style from them. Lookups by number use the map, while Exists has to compare
 * templates one after the other.
 */
#include "host/scene/view/TGxTextStyleManager.h"

#include "host/scene/view/TGxFields.h"

#include <algorithm>

template <>
struct RSeRow<TGxTextStyleManager> {
  using Parent = RSeIDed;
  static constexpr UTxLiteralStr name = u"TGxTextStyleManager";
  static constexpr std::tuple fields{RSeField(&TGxTextStyleManager::m_styles)};
};

// A style is its template.
template <>
struct RSeCodec<GRxTextStyle> : RSeCodecSteps {
  // Load has to read the same values in the same order, as nothing in these calls names them.
  static void Save(const GRxTextStyle& style, RSeStream& stream) {
    const GRxTextStyleTemplate& made = style.GetTemplate();
    stream.Write(made.implementation);
    stream.Write(made.faceName);
    stream.Write(made.height);
    stream.Write(made.weight);
    stream.Write(made.style);
    stream.Write(made.aspect);
  }
  static void Load(GRxTextStyle& style, RSeStream& stream) {
    GRxTextStyleTemplate made;
    stream.Read(made.implementation);
    stream.Read(made.faceName);
    stream.Read(made.height);
    stream.Read(made.weight);
    stream.Read(made.style);
    stream.Read(made.aspect);
    style = GRxTextStyle(made);
  }
};
RSE_REGISTER(TGxTextStyleManager)

EAddResult TGxTextStyleManager::AddStyle(std::int32_t id, const GRxTextStyleTemplate& made) {
  // A number already in use keeps its old style, and map entries do not move when others are
  // added, so pointers from GetStyle outlast this.
  return m_styles.try_emplace(id, made).second ? Added : AlreadyThere;
}

GRxTextStyle* TGxTextStyleManager::GetStyle(std::int32_t id) {
  auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : &found->second;
}

bool TGxTextStyleManager::Exists(const GRxTextStyleTemplate& made, std::int32_t& id) const {
  // Of several equal templates the one with the lowest number is found.
  auto found = std::find_if(m_styles.begin(), m_styles.end(),
                            [&](const auto& entry) { return entry.second.GetTemplate() == made; });
  if (found == m_styles.end()) return false;
  id = found->first;
  return true;
}

const GRxTextStyleTemplate* TGxTextStyleManager::GetStyleTemplate(std::int32_t id) const {
  auto found = m_styles.find(id);
  return found == m_styles.end() ? nullptr : &found->second.GetTemplate();
}

std::int32_t TGxTextStyleManager::GetAvailableId() const {
  // Gaps are not filled: 3 and 43001 in use give 43002. Negative numbers alone give 1.
  return m_styles.empty() ? 1 : std::max(m_styles.rbegin()->first + 1, 1);
}

void TGxTextStyleManager::AddToDump(CStringArray& lines) {
  lines.Add(GetMeta()->Name());
  for (const auto& [id, style] : m_styles) lines.Add(TGxText(id)), lines.Add(style.GetTemplate().faceName);
}

void TGxTextStyleManager::AddToXML(TGxXMLContext* xml) const {
  const auto level = xml->Level(u"styles", u"TGxTextStyleManager");
  for (const auto& [id, style] : m_styles) {
    const auto member = xml->NewElement(u"member");
    xml->Attribute(u"name", TGxText(id));
    xml->Text(style.GetTemplate().faceName);
  }
}
