#pragma once

#include "framework/core/Export.h"

class MIxENTITY;
struct OlGePoint3d;
class TGxBodyDLBuilder;
class TGxDLSelectionContext;
class TGxDisplayListSelector;
class TGxSelectionContextBase;

// Picks in a solid body's display list. Part of it. A view that picks allows no new levels, so hovering never makes a
// body finer; but what an edit took out of the chosen level is filled in, without waiting for the next frame.
class KWTG_API TGxBodyDLSelector {
 public:
  explicit TGxBodyDLSelector(TGxBodyDLBuilder& builder) : m_builder(builder) {}
  virtual ~TGxBodyDLSelector() = default;

  void Select(TGxSelectionContextBase* selection, TGxDisplayListSelector* selector);
  bool Qualify(const MIxENTITY& entity, TGxDLSelectionContext* pick, OlGePoint3d& hit);

 private:
  TGxBodyDLBuilder& m_builder;
};
