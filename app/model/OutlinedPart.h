#pragma once

#include "host/runtime/RSeRef.h"

class Document;
class KWxComponentNode;

// Puts a part into the document that shows as the outlines of its features: a plate, a hole in it, and the hole's
// repetitions around the middle.
RSeRef<KWxComponentNode> MakeOutlinedPart(Document& document);
