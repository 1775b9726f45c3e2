#pragma once

#include "bodydl/engine/TGxBodyDLAction.h"

class TGxTSBodyDLEntity;

// The same for the entities of T-spline bodies.
class KWTG_API TGxTSBodyDLAction : public BodyDLActionOf<TGxTSBodyDLEntity> {};
class KWTG_API TGxTSBodyDLEntityAction : public BodyDLEntityActionOf<TGxTSBodyDLEntity, TGxTSBodyDLAction> {};
