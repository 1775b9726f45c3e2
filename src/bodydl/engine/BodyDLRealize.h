#pragma once

#include "framework/core/Export.h"

#include <cstdint>
#include <functional>

class BodyDLEngine;
class TGxGraphicsContext;
class TGxRealizationContext;
class TGxSceneNode;

// Records what is drawn into a new render list, which goes into the context. Nothing is drawn when the draw target has
// no lists. A list belongs to one view and is drawn as it is, so it holds what the view's styles show; the view records
// another one when they change.
KWTG_API void DrawIntoList(TGxRealizationContext& context, const std::function<void()>& draw);

// The same for what the node draws in a frame.
KWTG_API void DoRealization(TGxSceneNode& node, TGxRealizationContext& context);

// What a kind of node adds to the realization of its body. Each may be left empty.
struct BodyRealizeSteps {
  std::function<void()> populate = {};  // fills the display list where that is due, before a level is chosen
  std::function<bool()> noteCuts = {};  // that the viewer sees; true when they are others than before: NoteCutsInView
  // Into the open list, in place of the node's Render. True when the same drawing, moved, would do at another place.
  std::function<bool()> draw = {};
};

// Answers a realize call for a node that shows one body: chooses a level, fills it, and realizes the node only when
// something was added since the view last did. `displayMode` is reported to the context.
KWTG_API void RealizeBody(TGxSceneNode& node, BodyDLEngine& engine, std::int32_t displayMode,
                          TGxRealizationContext& context, const BodyRealizeSteps& steps = {});

// --- Its parts, for nodes that have more to do between them ----------------------------------------------------------

// The level of one realization: the context's, else the one that suits the view. A draw chooses for itself, and takes
// another where the body may not be faceted at will; so while this lives, a view that wants it has the level attached.
// It is filled to the end where the context says so.
class KWTG_API LevelToRealize {
 public:
  LevelToRealize(BodyDLEngine& engine, const TGxRealizationContext& context);
  ~LevelToRealize();
  LevelToRealize(const LevelToRealize&) = delete;
  LevelToRealize& operator=(const LevelToRealize&) = delete;

  std::int32_t Get() const { return m_level; }

 private:
  BodyDLEngine& m_engine;
  TGxGraphicsContext& m_view;
  std::int32_t m_level;
};

// The level that suits the view becomes the context's active one.
KWTG_API void ChooseActiveLevel(BodyDLEngine& engine, TGxRealizationContext& context);

// Fills the context's active level unless the view has all of it. True when the view's list of it is stale.
KWTG_API bool PopulateActiveLevel(BodyDLEngine& engine, TGxRealizationContext& context, bool capsChanged);

// Tells the context how far its active level is filled.
KWTG_API void ReportActiveLevel(const BodyDLEngine& engine, TGxRealizationContext& context);
