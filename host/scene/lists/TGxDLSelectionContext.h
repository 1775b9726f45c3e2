#pragma once

#include "host/scene/lists/TGxPickQuery.h"
#include "host/scene/lists/TGxPickRegion.h"
#include "host/scene/lists/TGxSelection.h"
#include "host/scene/view/TGxPrimAttrCtx.h"
#include "host/utility/Held.h"

#include <optional>
#include <vector>

class CRTree;
class TGxDisplayList;
class TGxDisplayListItem;
class TGxItemIndex;
class TGxScenePath;
class TGxSelectionContextBase;
class TraverserContextBase;

// Decides what becomes of the items that a pick meets. Owned by a node, or borrowed from the caller.
class TGxDisplayListSelector {
 public:
  virtual ~TGxDisplayListSelector() = default;
  virtual bool Accept(std::int32_t, const TGxScenePath&) { return true; }

  // Picks a node's list with the node's attributes in force. Answers the nearest item, in world space; null for none.
  virtual SmartPtr<TGxSelection> Test(TGxDisplayList* list, TGxSelectionContextBase* pick, const TGxScenePath& path,
                                      std::int32_t pickState);
  virtual void OnHit(TGxDisplayListItem* item, const OlGePoint3d& point);  // in the coordinates of the pick

  // What OnHit was told, in order.
  const std::vector<TGxSelection>& Hits() const { return m_hits; }

  // Each leaf that Test meets, in the order of the list, and where, in the list's coordinates.
  virtual void OnMet(TGxDisplayListItem&, const OlGePoint3d&) {}

  // While the answer lives, Test asks only those items of the index's list that the pick may reach.
  [[nodiscard]] auto UseIndex(const TGxItemIndex& index) { return Held(m_index, &index); }

 private:
  SmartPtr<TGxSelection> PickNearest(TGxDisplayList& list, TGxPickQuery& pick, const OlGeMatrix3d& toWorld);

  const TGxItemIndex* m_index = nullptr;
  std::vector<TGxSelection> m_hits;
};

// The replay of recorded picks. One instance.
class TGxSelectionController {
 public:
  static TGxSelectionController* Get();

  bool IsReplaying() const { return m_isReplaying; }
  double GetReplayCameraDepth() const { return m_cameraDepth; }
  bool IsReplayPerspective() const { return m_isPerspective; }
  OlGePoint3d GetReplayCameraPoint() const { return m_cameraPoint; }

  void StartReplay(double cameraDepth, bool isPerspective, const OlGePoint3d& cameraPoint) {
    m_isReplaying = true, m_cameraDepth = cameraDepth, m_isPerspective = isPerspective, m_cameraPoint = cameraPoint;
  }
  void EndReplay() { m_isReplaying = false; }

 private:
  bool m_isReplaying = false;
  double m_cameraDepth = 0;
  bool m_isPerspective = false;
  OlGePoint3d m_cameraPoint;
};

// A pick within one display list, in the list's coordinates. Keeps a copy of the attributes in force, so that asking
// items leaves the view's own alone. The selection context may be null.
class TGxDLSelectionContext {
 public:
  // An area; the traverser, which is not owned, walks the spatial index.
  TGxDLSelectionContext(TGxPickQuery* selection, const TGxPrimAttrCtx* attributes, TraverserContextBase* traverser);
  // The surroundings of a segment (see TGxPickRegion).
  TGxDLSelectionContext(TGxPickQuery* selection, const TGxPrimAttrCtx* attributes, const OlGeLineSeg3d& segment,
                        const OlGePoint3d& eye, double aperture)
      : TGxDLSelectionContext(selection, attributes, TGxPickRegion(segment, eye, aperture)) {}
  TGxDLSelectionContext(TGxPickQuery* selection, const TGxPrimAttrCtx* attributes, const TGxPickRegion& region);

  TGxSelectionContextBase* GetSelectionContext() const {
    return m_selection ? m_selection->SelectionContext() : nullptr;
  }
  TGxPickQuery* Query() const { return m_selection; }
  TraverserContextBase* GetTraverser() const { return m_traverser; }  // null for a segment

  TGxDisplayListSelector* GetSelector() const { return m_selector; }  // not owned
  void SetSelector(TGxDisplayListSelector* selector) { m_selector = selector; }
  bool GetFlag() const { return m_flag; }
  void SetFlag(bool flag) { m_flag = flag; }

  TGxPrimAttrCtx& Attributes() { return m_attributes; }
  const TGxPickRegion& Region() const { return m_region; }  // in the frame of the item that is asked

  // Asks about things that stand under matrices, for as long as it lives.
  class Frame {
   public:
    explicit Frame(TGxDLSelectionContext& context) : m_context(context) {}
    ~Frame();
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

    void Enter(const OlGeMatrix3d& matrix);    // below what was entered before
    void ToOutside(OlGePoint3d& point) const;  // from the innermost frame to that in which this object was made

   private:
    struct Outer {
      TGxPickRegion region;
      OlGeMatrix3d matrix;
    };
    TGxDLSelectionContext& m_context;
    std::optional<Outer> m_outer;  // once anything was entered
    OlGeMatrix3d m_entered;
  };

  // Brings what holds for an item into force: attributes, and a place that depends on the view.
  void EnterItem(TGxDisplayListItem& item, TGxPrimAttrCtx::Scope& scope, Frame& frame);

  // The nearest leaf that was met so far, and where, in the list's coordinates.
  void Met(TGxDisplayListItem& leaf, const OlGePoint3d& point);
  RSeRef<TGxDisplayListItem> NearestItem() const { return m_nearestItem; }
  const OlGePoint3d& NearestPoint() const { return m_nearest.point; }

 private:
  TGxPickQuery* m_selection;
  TraverserContextBase* m_traverser = nullptr;
  TGxDisplayListSelector* m_selector = nullptr;
  bool m_flag = false;
  TGxPrimAttrCtx m_attributes;
  TGxPickRegion m_region;
  OlGeMatrix3d m_matrix;  // from the frame of the item that is asked to the list's
  TGxPickRegion::Hit m_nearest;
  RSeRef<TGxDisplayListItem> m_nearestItem;
};

// Picks items of a display list.
class TGxDLSelectAction {
 public:
  // Asks each item of the spatial index that the pick may reach, and hands hits to the context's selector.
  void Apply(CRTree* index, TGxDLSelectionContext* context);

  // Does the pick meet the item, and where, while the attributes of all lists above are in force? A frustum takes the
  // place of the context's region. False for an empty reference.
  bool QualifyInContext(RSeRef<TGxDisplayListItem> item, TGxDLSelectionContext* context, OlGePoint3d& hit,
                        TGxFrustumContext* frustum = nullptr);
};
