#pragma once

#include "app/drafting/Figure.h"
#include "app/sketch/SketchEntities.h"

// The small signs of a sketch, each about the origin and one unit large.

Figure ConstraintGlyph(SketchConstraint::EKind kind);  // in a square frame
Figure FreedomGlyph();

// Where the row of glyphs of a point or curve is attached, and to which side it stands off; a unit vector.
struct GlyphPlace {
  OlGePoint3d anchor;
  OlGeVector3d side;
};
GlyphPlace GlyphPlaceOf(EntityRef geometry);
