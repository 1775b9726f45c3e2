#pragma once

#include <cstdint>

// The numbers by which drawing views and their application understand each other.
struct DLxViewEnums {
  enum EViewStyleEnumValue : std::int32_t { eWireframe = 0, eHiddenLine = 1, eHiddenLineRemoved = 2 };

  // How the bodies are shown that only stand around the model.
  enum EViewReferenceDataState : std::int32_t {
    ReferenceDataNotShown = 1,
    ReferenceDataInOwnStyle = 2,
    ReferenceDataAsModel = 3,
    RetainedReferenceDataInOwnStyle = 5,  // only retained scenes heed it
  };

  enum EBodyKind : std::int32_t {
    ModelBody = 0,
    ReferenceBody = -2,
    SeparatelyBoundedBody = -10,  // a model body that by itself gives a view no box
    KindNotAsked = -9999,
  };

  // Ids of items in a view's own display list.
  enum EItem : std::int32_t { LabelItem = -5, BorderItem = -10, DecorationItem = -15 };
};
