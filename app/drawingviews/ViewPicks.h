#pragma once

#include "app/drawing/SheetView.h"
#include "host/modeler/bodies/MIxDualCurrency.h"

#include <cstdint>
#include <vector>

class DLxBodyDisplayList;
class DLxHLRViewNode;

// Something of the model, as picked in a raster view, whether its bodies are live or cached. Its item is the body's
// list, which goes when the model changes; its point lies on the sheet. Never stored.
class ViewPick : public TGxSelection {
 public:
  struct Hit {
    RSeRef<DLxBodyDisplayList> body;
    std::vector<std::uint32_t> occurrence;
    OlGePoint3d onSheet;
  };

  // Hands the pick, which looks down on the sheet, the foremost edge under it, or else the foremost body.
  static void Pick(DLxHLRViewNode& view, TGxSelectionContextBase& pick);

  // The ids of the instances that lead to the body; none in a view of a part.
  const std::vector<std::uint32_t>& Occurrence() const { return m_occurrence; }
  void Draw(TGxGraphicsContext& window) const;  // wherever its view shows it

 protected:
  explicit ViewPick(const Hit& hit);

  // A view, or one piece of a broken view.
  struct Window {
    DLxHLRViewNode& view;
    TGxGraphicsContext& graphics;
    OlGeMatrix3d shift;
    CRect pixels;
    bool isPiece;
  };
  virtual void DrawIn(const Window& window, DLxBodyDisplayList& body) const = 0;

 private:
  std::vector<std::uint32_t> m_occurrence;
};

class PickedEdge : public ViewPick {
 public:
  PickedEdge(const Hit& hit, const MIxDualCurrency& edge) : ViewPick(hit), m_edge(edge) {}
  const MIxDualCurrency& Edge() const { return m_edge; }

 private:
  void DrawIn(const Window& window, DLxBodyDisplayList& body) const override;

  MIxDualCurrency m_edge;
};

// An edge of a body whose part has not been read.
class PickedCachedEdge : public ViewPick {
 public:
  PickedCachedEdge(const Hit& hit, std::vector<OlGePoint3d> line) : ViewPick(hit), m_line(std::move(line)) {}
  const std::vector<OlGePoint3d>& Line() const { return m_line; }  // in the body's frame

 private:
  void DrawIn(const Window& window, DLxBodyDisplayList& body) const override;

  std::vector<OlGePoint3d> m_line;
};

class PickedBody : public ViewPick, public PickedArea {
 public:
  explicit PickedBody(const Hit& hit) : ViewPick(hit) {}

 private:
  void DrawIn(const Window& window, DLxBodyDisplayList& body) const override;
};

// Such picks, drawn once more on top of the sheet.
class ViewHighlight : public TGxSceneViewObserver {
 public:
  using TGxSceneViewObserver::TGxSceneViewObserver;

  void Add(const std::vector<TGxSelectionContextBase::Hit>& hits);  // passes over what is not of a model
  void Clear() { m_picks.clear(); }
  void OnRenderScene(TGxGraphicsContext* window) override;

 private:
  std::vector<SmartPtr<ViewPick>> m_picks;
};
