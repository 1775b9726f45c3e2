#pragma once

#include "annotations/emblems/DUxEmblemNode.h"
#include "annotations/sheet/ThinNode.h"

// A class of emblems that adds nothing but its hook: `Thin` is ThinNode, or TypedNode when it stores the model object
// once more under its own class.
#define KWTG_EMBLEM(T, Thin, Model, Base)          \
  class KWTG_API T : public Thin<T, Model, Base> { \
    KWTG_THIN_NODE(T)                              \
  };                                               \
  KWTG_SET_UP_HOOK(T)

// Row, registration and default hook of a class whose clones are set up once more. The rest is more of the row.
#define KWTG_REGISTER_EMBLEM(T, Base, ...)                                                 \
  RSE_REGISTER_ROW(T, Base, static constexpr auto PostClone = &T::SetUpClone; __VA_ARGS__) \
  KWTG_HOOK(T, c_pExtra)
#define KWTG_REGISTER_THIN_EMBLEM(T, Base) KWTG_REGISTER_EMBLEM(T, Base, static constexpr bool basePartOnly = true)
#define KWTG_REGISTER_TYPED_EMBLEM(T) \
  KWTG_REGISTER_EMBLEM(T, DLxEmblemNode, static constexpr std::tuple fields{RSeField(&T::m_model)})
