#pragma once

#include "app/drafting/Leaders.h"

// Rows of texts under their headings, and maybe a title above all. Lettering that is too wide for its cell is narrowed.
struct TableLayout {
  struct Column {
    WString heading;
    double width;
    bool isText = false;  // flush left; numbers stand in the middle
  };

  WString title;
  std::vector<Column> columns;
  std::vector<std::vector<WString>> rows;
  bool growsUpwards = false;  // as a parts list does: the headings are at the bottom

  double Width() const;
  double Height(const DraftStyle& style) const;

  // From its upper left corner; the lower left one when it grows upwards.
  Figure Frame(const OlGePoint3d& corner, const DraftStyle& style) const;    // the wide lines
  Figure Content(const OlGePoint3d& corner, const DraftStyle& style) const;  // the narrow ones, and the texts
};

// A text that keeps within that width.
Figure FittedText(const WString& text, const OlGePoint3d& at, double width, GRxTextStyleTemplate font,
                  const Figure::Anchor& anchor);
