#pragma once

#include "host/scene/walk/TGxBoxIndex.h"
#include "host/scene/walk/TGxDrawings.h"
#include "host/scene/walk/TGxOccurrences.h"
#include "host/scene/walk/TGxSections.h"

#include <exception>

// An occurrence that shows something: where it is, and how it is drawn. What every frame reads of it comes first.
struct alignas(64) TGxShown {
  enum EWay : std::uint8_t { NotAtAll, ByList, ByMovedList, ByRender };

  std::int32_t list = 0, caps = 0;  // those of `recording`
  EWay way = NotAtAll;
  bool isInView = false;
  bool isListed = false;      // in the frame, where it may linger until that is tidied
  bool isEverywhere = false;  // its box does not say where it is seen
  std::uint32_t seenIn = 0;   // the last culling that found it
  std::shared_ptr<TGxRecording> recording;
  OlGePoint3d centre;  // of a sphere around its box
  float radius = 0;
  bool hasSettledLevel = false;  // nothing is due while the recording holds at the view's tolerance
  bool isStretched = false;      // then `stretch` counts
  bool isSliced = false;
  TGxCut::ESort sort = TGxCut::Kept;

  std::shared_ptr<const TGxSection> section;  // null: none cuts it
  std::uint32_t sortedFor = 0;                // the section's version
  std::uint32_t drawnForCamera = 0;
  std::shared_ptr<TGxDrawing> drawing;  // null: it is to be found or recorded
  TGxOccurrence* occurrence = nullptr;  // null while it is not in use
  std::uint32_t number = 0;
  std::uint32_t changedIn = 0;  // the last update that may have changed its look or shape
  TGxSharedDrawings::Key key;

  bool isChanged = false;       // stands in the list of those
  bool isDue = false;           // the same for the frame's
  bool isAskedAlways = false;   // and for the picks'
  bool isPlacedByView = false;  // some of it
  bool isIdle = false;          // draws nothing from anywhere
  bool picksNothing = false;
  bool isBoxToCheck = false;  // after its next draw
  bool isMovementCurrent = false;
  bool followsCamera = false;
  bool isOutOfTime = false;  // what it draws stands in for something finer, which an idle frame makes up for

  OlGeMatrix3d place;     // the net transform
  double stretch = 1;     // how many times as large it makes the shape
  OlGeMatrix3d movement;  // from where the recording was made to here

  void ForgetDrawing();
};

// Which occurrences of a view show anything, and where: compiles them and keeps their boxes.
class TGxShownSet final : public TGxOccurrenceListener {
 public:
  TGxShownSet(TGxGraphicsContext& view, TGxSections& sections) : m_view(view), m_sections(sections) {}

  // Around each update of the occurrences. Those that went in between are left alone until the end, which throws what
  // a node has thrown when asked for its box.
  void BeginUpdate() { ++m_update; }
  void EndUpdate();
  std::uint32_t LastUpdate() const { return m_update; }

  TGxShown& At(std::uint32_t number) const { return m_pool[number]; }
  std::uint32_t Size() const { return m_pool.Size(); }  // some may not be in use
  TGxBoxIndex& Boxes() { return m_boxes; }
  const BBox& BoxOf(const TGxShown& shown) const { return m_boxes.At(shown.number); }

  std::vector<TGxShown*> TakeChanged();                           // some may be gone
  bool TakeHasLost() { return std::exchange(m_hasLost, false); }  // any that was in view
  const std::vector<TGxShown*>& AskedAtEveryPick();               // the last in the tree comes first

  // Groups and instances without a box get no TGxShown until they are found to draw.
  std::vector<TGxOccurrence*> TakeToProbe() { return std::exchange(m_toProbe, {}); }
  void Adopt(TGxOccurrence& occurrence, TGxSceneContext& context);

  // What a draw has found out. The context stands at the occurrence.
  void OnDrawn(TGxShown& shown, TGxSceneContext& context);
  void OnNothingDrawn(TGxShown& shown, bool hasSaidNothingHere);

 private:
  void Compile(TGxOccurrence& occurrence, TGxCompileContext& context, bool hasOnlyMoved) override;
  void OnBoxChanged(TGxOccurrence& occurrence, TGxCompileContext& context) override;
  void OnLevelsDropped(TGxOccurrence& occurrence, std::span<const std::int32_t> levels) override;
  void OnGone(TGxOccurrence& occurrence) override;

  BBox AskForBox(TGxSceneNode& node, TGxSceneContext& context);
  TGxShown& Show(TGxOccurrence& occurrence, const TGxSceneContext& context, const void* shape, bool hasOnlyMoved);
  void Place(TGxShown& shown, const BBox& box);
  bool TakePlacedByView();

  TGxGraphicsContext& m_view;
  TGxSections& m_sections;
  TGxPool<TGxShown> m_pool;
  TGxBoxIndex m_boxes;
  std::vector<TGxShown*> m_changed, m_askedAlways;
  std::vector<TGxOccurrence*> m_toProbe;
  std::exception_ptr m_failure;  // the first of this update
  std::size_t m_failures = 0;
  std::uint32_t m_update = 0;
  bool m_hasLost = false;
};
