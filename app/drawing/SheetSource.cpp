#include "app/drawing/SheetSource.h"

#include <vector>

static std::vector<SheetSource*>& Sources() {
  static std::vector<SheetSource*> sources;
  return sources;
}

SheetSource::SheetSource() { Sources().push_back(this); }
SheetSource::~SheetSource() { std::erase(Sources(), this); }

void SheetSource::CatchUpAll() {
  for (SheetSource* source : Sources()) source->CatchUp();
}
