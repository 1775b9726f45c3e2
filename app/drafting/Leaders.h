#pragma once

#include "app/drafting/Figure.h"

#include <vector>

// The proportions of annotations, all of which follow from the height of the lettering.
struct DraftStyle {
  enum EHead { FilledArrow, OpenArrow, Dot, NoHead };

  explicit DraftStyle(double textHeight = 0.35);

  GRxTextStyleTemplate font;
  EHead head = FilledArrow;
  double arrowLength, arrowWidth;
  double originGap;  // between what is measured and its extension line
  double overshoot;  // of an extension line beyond the dimension line
  double textGap;    // around a text
  double lift;       // of a baseline above the line that the text stands on: letters reach below theirs

  double TextWidth(const WString& text) const { return GRxTextStyle(font).Width(text); }
  double LinePitch() const { return font.height * 1.6; }  // from baseline to baseline
};

// The head of a line that arrives at the tip in that direction.
Figure Arrowhead(const OlGePoint3d& tip, const OlGeVector3d& direction, const DraftStyle& style);

// A line through the points, with its head at the first.
Figure LeaderLine(const std::vector<OlGePoint3d>& points, const DraftStyle& style);

// The same with a note, which stands on a level shoulder that leads on from the last point. Its lines are parted by
// '\n'; further ones hang below the shoulder.
Figure Leader(const std::vector<OlGePoint3d>& points, const WString& note, const DraftStyle& style);

// Lines of text parted by '\n', of which the first begins there.
Figure Paragraph(const WString& text, const OlGePoint3d& at, const DraftStyle& style);

// A cross on the centre of a circle; for larger circles with lines out beyond it.
Figure CentreMark(const OlGePoint3d& centre, double radius, const DraftStyle& style);
