#pragma once

#include "bodydl/engine/TGxBodyDLSpecialHandler.h"

// What body nodes install in their builders. A face is treated when its entity asks for the slot.

// Turns and scales the texture coordinates of a face so that a picture runs along the weld bead.
class KWTG_API WeldBeadSpecialHandler : public TGxBodyDLSpecialHandler {
 public:
  static constexpr std::int32_t c_slot = 0;
  static WeldBeadSpecialHandler* Get();
  bool ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) override;
};

// Works out where each picture that is put on a face lies.
class KWTG_API DecalSpecialHandler : public TGxBodyDLSpecialHandler {
 public:
  static constexpr std::int32_t c_slot = 1;
  static DecalSpecialHandler* Get();
  bool ProcessFaceMesh(TGxBodyDLEntity& entity, TGxDisplayListItem* item) override;
};
