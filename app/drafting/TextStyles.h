#pragma once

#include <cstdint>

class RSeDatabase;
class RSeIDed;
class TGxTextStyleManager;
struct GRxTextStyleTemplate;

// The fonts of a document. They are stored with it, in a segment of their own, since its texts name them by number.

// Has the document answer IFxStandardUtil with them, unless it has a standard of its own. Makes nothing, so it may be
// called while the document is loaded.
void OfferTextStyles(RSeDatabase& document);

// Those of the object's document, made when they are first needed; outside a document those of all scenes.
TGxTextStyleManager& TextStylesOf(const RSeIDed& object);

std::int32_t TextStyleId(TGxTextStyleManager& styles, const GRxTextStyleTemplate& font);  // enters it when it is new
