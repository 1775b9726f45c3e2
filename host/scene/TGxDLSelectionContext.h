#pragma once

#include "host/scene/TGxPickRegion.h"
#include "host/scene/TGxPrimAttrCtx.h"
#include "host/scene/TGxSelection.h"

#include <vector>

class CRTree;
class TGxDisplayList;
class TGxDisplayListItem;
class TGxScenePath;
class TGxSelectionContextBase;
class TraverserContextBase;

// Decides what becomes of the items that a pick meets. Owned by a node, or borrowed from the caller.
class TGxDisplayListSelector {
 public:
  virtual ~TGxDisplayListSelector() = default;
  virtual bool Accept(std::int32_t pickState, const TGxScenePath& path);
  virtual SmartPtr<TGxSelection> Test(TGxDisplayList* list, TGxSelectionContextBase* pick, const TGxScenePath& path,
                                      std::int32_t pickState);
  virtual void OnHit(TGxDisplayListItem* item, const OlGePoint3d& point);  // in the coordinates of the pick

  // What OnHit was told, in order.
  const std::vector<TGxSelection>& Hits() const { return m_hits; }

 private:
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
  TGxDLSelectionContext(TGxSelectionContextBase* selection, const TGxPrimAttrCtx* attributes,
                        TraverserContextBase* traverser);
  // The surroundings of a segment (see TGxPickRegion).
  TGxDLSelectionContext(TGxSelectionContextBase* selection, const TGxPrimAttrCtx* attributes,
                        const OlGeLineSeg3d& segment, const OlGePoint3d& eye, double aperture);

  TGxSelectionContextBase* GetSelectionContext() const { return m_selection; }
  TraverserContextBase* GetTraverser() const { return m_traverser; }  // null for a segment

  TGxDisplayListSelector* GetSelector() const { return m_selector; }  // not owned
  void SetSelector(TGxDisplayListSelector* selector) { m_selector = selector; }
  bool GetFlag() const { return m_flag; }
  void SetFlag(bool flag) { m_flag = flag; }

  TGxPrimAttrCtx& Attributes() { return m_attributes; }
  const TGxPickRegion& Region() const { return m_region; }  // in the frame of the item that is asked

  // Turns to things that stand under a matrix, for as long as it lives.
  class Frame {
   public:
    Frame(TGxDLSelectionContext& context, const OlGeMatrix3d& matrix);
    ~Frame();
    Frame(const Frame&) = delete;
    Frame& operator=(const Frame&) = delete;

   private:
    TGxDLSelectionContext& m_context;
    TGxPickRegion m_outerRegion;
    OlGeMatrix3d m_outerMatrix;
  };
  const OlGeMatrix3d& FrameMatrix() const { return m_matrix; }  // from the item's frame to the list's

 private:
  friend class TGxDLSelectAction;

  TGxSelectionContextBase* m_selection;
  TraverserContextBase* m_traverser = nullptr;
  TGxDisplayListSelector* m_selector = nullptr;
  bool m_flag = false;
  TGxPrimAttrCtx m_attributes;
  TGxPickRegion m_region;
  OlGeMatrix3d m_matrix;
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
