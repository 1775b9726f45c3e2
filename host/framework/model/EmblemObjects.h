/*
 * Keeps one list of class and base pairs for the things on a sheet, from which the classes are
 * defined here and registered in ModelObjects.cpp, so that both cannot disagree about a base.
 */
#pragma once

#include "host/framework/model/ModelObjects.h"

// What stands on a sheet: dimensions, symbols, notes and tables.
#define EMBLEM_OBJECTS(X)                       \
  X(DUxEmblem, RSeIDed)                         \
  X(DLx3DAngDimInstance, DUxEmblem)             \
  X(DLx3DDiamDimInstance, DUxEmblem)            \
  X(DLx3DLinDimInstance, DUxEmblem)             \
  X(DLx3DRadDimInstance, DUxEmblem)             \
  X(DLxAngDimInstance, DUxEmblem)               \
  X(DLxBalloonSymInstance, DUxEmblem)           \
  X(DLxBaseLineInstance, DUxEmblem)             \
  X(DLxCallOutInstance, DUxEmblem)              \
  X(DLxCenterDatumInstance, DUxEmblem)          \
  X(DLxCenterLineInstance, DUxEmblem)           \
  X(DLxCenterMarkInstance, DUxEmblem)           \
  X(DLxChainLinDimSetInstance, DUxEmblem)       \
  X(DLxDatumIdInstance, DUxEmblem)              \
  X(DLxDetailViewBoundaryInstance, DUxEmblem)   \
  X(DLxDiamDimInstance, DUxEmblem)              \
  X(DLxGDTInstance, DUxEmblem)                  \
  X(DLxLeaderTextInstance, DUxEmblem)           \
  X(DLxLinDimInstance, DUxEmblem)               \
  X(DLxOrdDimSetInstance, DUxEmblem)            \
  X(DLxOrdDimMemInstance, DUxEmblem)            \
  X(DLxRadDimInstance, DUxEmblem)               \
  X(DLxSurfTXTInstance, DUxEmblem)              \
  X(DLxWeldInstance, DUxEmblem)                 \
  X(DLxTableInstance, DUxEmblem)                \
  X(DLxBendNoteInstance, DUxEmblem)             \
  X(DLxBendTagInstance, DUxEmblem)              \
  X(DLxChamferNoteInstance, DUxEmblem)          \
  X(DLxHoleNoteInstance, DUxEmblem)             \
  X(DLxPunchNoteInstance, DUxEmblem)            \
  X(DLxRevisionTagInstance, DUxEmblem)          \
  X(DLxThreadNoteInstance, DUxEmblem)           \
  X(DLxDatumTarget, DUxEmblem)                  \
  X(DLxGeneralNote, DUxEmblem)                  \
  X(DLxCompositeAnno, DUxEmblem)                \
  X(DLxHoleTag, DLxLeaderTextInstance)          \
  X(DLxHoleTableInstance, DLxTableInstance)     \
  X(DLxRevisionTableInstance, DLxTableInstance) \
  X(DUxTableInstance, RSeIDed)
// The hierarchy is mostly flat below DUxEmblem, but not wholly. DLxHoleTag is also a
// DLxLeaderTextInstance, and the hole and revision tables are also DLxTableInstance, so a test for
// those bases finds them too. DUxTableInstance derives from RSeIDed directly: it is no DUxEmblem
// and unrelated to DLxTableInstance, despite the similar name.
EMBLEM_OBJECTS(MODEL_CLASS)
