/*
 * Turns points and texts into the figures that annotations share: arrowheads, leader lines, notes
 * and centre marks. Each function builds a new Figure from its arguments and a DraftStyle and
 * keeps no state, so they can be called in any order. Leader adds a shoulder and a note to a
 * LeaderLine, which in turn begins with an Arrowhead.
 */
#include "app/drafting/Leaders.h"

#include <algorithm>
#include <array>

// The lengths are worked out once, here: a later change of font.height does not scale the arrow or
// the gaps with it.
DraftStyle::DraftStyle(double textHeight)
    : arrowLength(textHeight),
      arrowWidth(textHeight / 3),
      originGap(textHeight * 0.3),
      overshoot(textHeight * 0.55),
      textGap(textHeight * 0.35),
      lift(textHeight * 0.45) {
  font.height = static_cast<float>(textHeight);
}

Figure Arrowhead(const OlGePoint3d& tip, const OlGeVector3d& direction, const DraftStyle& style) {
  const OlGeVector3d along = Unit(direction), aside = LeftOf(along) * (style.arrowWidth / 2);
  const OlGePoint3d base = tip - along * style.arrowLength;
  Figure head;
  if (style.head == DraftStyle::FilledArrow) head.Fill(std::array{tip, base + aside, base - aside});
  if (style.head == DraftStyle::OpenArrow) head.Polyline({base + aside, tip, base - aside});
  if (style.head == DraftStyle::Dot) head.Disc(tip, style.arrowWidth * 0.6);
  return head;
}

Figure LeaderLine(const std::vector<OlGePoint3d>& points, const DraftStyle& style) {
  if (points.size() < 2) return {};
  return Arrowhead(points[0], points[0] - points[1], style).Polyline(points);
}

Figure Paragraph(const WString& text, const OlGePoint3d& at, const DraftStyle& style) {
  Figure paragraph;
  OlGePoint3d place = at;
  for (std::size_t begin = 0; begin <= text.size(); place.y -= style.LinePitch()) {
    // On the last line find gives npos, which min cuts to the size; begin then passes the size and
    // the loop ends. An empty text still makes one empty line.
    const std::size_t end = std::min(text.find(u'\n', begin), text.size());
    paragraph.Text(text.substr(begin, end - begin), place, style.font);
    begin = end + 1;
  }
  return paragraph;
}

Figure Leader(const std::vector<OlGePoint3d>& points, const WString& note, const DraftStyle& style) {
  if (points.size() < 2 || note.empty()) return LeaderLine(points, style);
  const OlGePoint3d knee = points.back();
  const double width = Paragraph(note, {}, style).Box().max.x + 2 * style.textGap;
  const bool leadsLeft = knee.x < points[points.size() - 2].x;
  // Texts run to the right, so a shoulder that leads left is described from its far end, one width
  // before the knee.
  const OlGePoint3d left = leadsLeft ? knee - OlGeVector3d(width, 0, 0) : knee;
  const std::size_t end = std::min(note.find(u'\n'), note.size());
  Figure leader = LeaderLine(points, style);
  leader.Line(left, left + OlGeVector3d(width, 0, 0));
  leader.Text(note.substr(0, end), left + OlGeVector3d(style.textGap, style.lift, 0), style.font);
  if (end == note.size()) return leader;
  const double drop = style.font.height + style.textGap;
  return leader.Add(Paragraph(note.substr(end + 1), left + OlGeVector3d(style.textGap, -drop, 0), style));
}

Figure CentreMark(const OlGePoint3d& centre, double radius, const DraftStyle& style) {
  const double arm = style.font.height * 0.4, gap = style.originGap, reach = radius + style.overshoot;
  // With the default proportions the limit is one text height, 0.4 + 2 * 0.3 of it. Below that
  // there is little room for separate pieces, so one line per axis crosses the whole circle.
  const bool isSmall = radius < arm + 2 * gap;
  Figure mark;
  for (const OlGeVector3d& axis : {OlGeVector3d::kXAxis, OlGeVector3d::kYAxis}) {
    mark.Line(centre - axis * (isSmall ? reach : arm), centre + axis * (isSmall ? reach : arm));
    if (isSmall) continue;
    mark.Line(centre + axis * (arm + gap), centre + axis * reach);
    mark.Line(centre - axis * (arm + gap), centre - axis * reach);
  }
  return mark;
}
