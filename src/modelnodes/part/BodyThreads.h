#pragma once

#include "framework/core/Export.h"

#include <cstdint>

class MIxDualCurrency;
class MIxFACE;
class TGxBodyDisplayList;
class TGxGraphicsContext;
class TGxPrimAttrCtx;
struct NMxThreadData;

// A threaded hole or shaft is a smooth face; its thread is a picture of helical stripes on it, from one plane to
// another.

// The thread of a face with that index; false when there is none. The record may be null.
KWTG_API bool GetThreadData(std::int32_t index, const MIxFACE& face, NMxThreadData* thread);

// Has the face drawn with all its threads from now on.
KWTG_API void ProcessThreadData(const MIxFACE& face, TGxBodyDisplayList& list);

// Draws what that thread covers of the face, once; all of it, smooth, where no stripes can be made of it.
KWTG_API bool DrawThreadedFace(TGxBodyDisplayList& list, const MIxDualCurrency& face, const NMxThreadData* thread,
                               TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes);
