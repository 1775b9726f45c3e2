#pragma once

class KWxCOGNode;

// A shown centre of gravity follows its component. Weighing that is dear: it is done when the glyph is next drawn or
// the document saved, however much has changed until then. Who reads the centre brings it up to date before. After
// loading it is where it was saved: parts that were edited while their assembly was closed count from the next edit on,
// or once SetShown has it weighed anew.
void SetShown(KWxCOGNode& centre, bool shown);
void BringUpToDate(KWxCOGNode& centre);  // nothing for a hidden one
