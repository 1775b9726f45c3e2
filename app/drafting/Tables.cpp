/*
 * Lays out tables of texts on equal rows, counted from the corner that the head touches. Frame and
 * Content share that grid through PlaceIn, so both need the same corner and style to match;
 * between them they draw each line once. FittedText narrows what would not fit into its cell.
 */
#include "app/drafting/Tables.h"

#include <algorithm>

static double RowHeight(const DraftStyle& style) { return 2 * style.font.height; }

static std::size_t HeadRows(const TableLayout& table) { return table.title.empty() ? 1 : 2; }

// So far along the table, and so many rows from its head.
static OlGePoint3d PlaceIn(const TableLayout& table, const OlGePoint3d& corner, double along, double rows,
                           const DraftStyle& style) {
  // Turning the sign here is all that growing upwards takes: the callers count rows from the head
  // either way.
  return corner + OlGeVector3d(along, rows * RowHeight(style) * (table.growsUpwards ? 1 : -1), 0);
}

double TableLayout::Width() const {
  double width = 0;
  for (const Column& column : columns) width += column.width;
  return width;
}

double TableLayout::Height(const DraftStyle& style) const { return (HeadRows(*this) + rows.size()) * RowHeight(style); }

Figure TableLayout::Frame(const OlGePoint3d& corner, const DraftStyle& style) const {
  const auto at = [&](double along, double row) { return PlaceIn(*this, corner, along, row, style); };
  const double head = HeadRows(*this);
  return Figure().Rectangle(corner, at(Width(), head + rows.size())).Line(at(0, head), at(Width(), head));
}

Figure TableLayout::Content(const OlGePoint3d& corner, const DraftStyle& style) const {
  const auto at = [&](double along, double row) { return PlaceIn(*this, corner, along, row, style); };
  const double head = HeadRows(*this), last = head + rows.size(), margin = 1.5 * style.textGap;
  // Row numbers are edges, so 0.5 is the middle of the first row. Without a title this text is
  // empty, and that row holds the headings.
  Figure content = FittedText(title, at(Width() / 2, 0.5), Width() - 2 * margin, style.font, Figure::c_centre);
  for (double row = 1; row < last; ++row)
    if (row != head) content.Line(at(0, row), at(Width(), row));

  double left = 0;
  for (std::size_t i = 0; i < columns.size(); left += columns[i++].width) {
    const Column& column = columns[i];
    const auto write = [&](const WString& text, double row) {
      content.Add(FittedText(text, at(left + (column.isText ? margin : column.width / 2), row + 0.5),
                             column.width - 2 * margin, style.font, column.isText ? Figure::c_left : Figure::c_centre));
    };
    // Starts at the headings, so that the title's row is not divided.
    if (i > 0) content.Line(at(left, head - 1), at(left, last));
    write(column.heading, head - 1);
    for (std::size_t row = 0; row < rows.size(); ++row)
      if (i < rows[row].size()) write(rows[row][i], head + row);
  }
  return content;
}

Figure FittedText(const WString& text, const OlGePoint3d& at, double width, GRxTextStyleTemplate font,
                  const Figure::Anchor& anchor) {
  constexpr double c_steps = 20;  // every width of lettering is a font of the document
  const double natural = GRxTextStyle(font).Width(text);
  // Rounds down so that the result still fits: 3.3 of 5 gives 13.2 steps, thus 13 / 20 = 0.65. At
  // least one step remains, even when the margins use up the cell.
  if (natural > width)
    font.aspect *= static_cast<float>(std::max(1.0, std::floor(c_steps * width / natural)) / c_steps);
  return Figure().Text(text, at, font, anchor);
}
