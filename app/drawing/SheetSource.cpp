#include "app/drawing/SheetSource.h"

#include <algorithm>
#include <vector>

static std::vector<SheetSource*>& Sources() {
  static std::vector<SheetSource*> sources;
  return sources;
}

SheetSource::SheetSource() { Sources().push_back(this); }
SheetSource::~SheetSource() { std::erase(Sources(), this); }

void SheetSource::CatchUpAll() {
  // Whoever hears that a sheet has changed may open further sources, and close others.
  for (SheetSource* source : std::vector(Sources()))
    if (std::ranges::find(Sources(), source) != Sources().end()) source->CatchUp();
}
