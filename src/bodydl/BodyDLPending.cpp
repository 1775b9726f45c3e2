// Keeps the library linking while it is being written. Whoever adds the source file of a section deletes the section;
// the last one deletes the file.
#include "bodydl/BodyDLDraw.h"
#include "bodydl/BodyDLMerge.h"
#include "bodydl/TGxBodyDLBuilder.h"

// 4 merging: BodyDLMerge.cpp
void RunCoalesceAction(BodyDLEngine&, std::int32_t, TGxDisplayList*, TGxDisplayList*) {}
void CollectItems(BodyDLEngine&, std::int32_t, TGxDisplayList*, TGxDisplayList*) {}
void WrapGroup(TGxDisplayList&, TGxDisplayListPolyLineSet*) {}

// 5 drawing: BodyDLDraw.cpp
void DrawItemWithCapAttributes(TGxDisplayListItem*, const GRxColor&, TGxGraphicsContext*, TGxPrimAttrCtx*, bool) {}
