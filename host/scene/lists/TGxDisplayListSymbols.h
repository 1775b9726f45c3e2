#pragma once

#include "host/geometry/OlGeCurve3d.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/utility/WString.h"

class GRxTextStyle;

// One straight line.
class TGxDisplayListLine : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListLine)
 public:
  TGxDisplayListLine(const OlGePoint3d& start, const OlGePoint3d& end) : m_start(start), m_end(end) {}
  explicit TGxDisplayListLine(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  const OlGePoint3d& GetStart() const { return m_start; }
  void SetStart(const OlGePoint3d& start) { m_start = start; }
  const OlGePoint3d& GetEnd() const { return m_end; }
  void SetEnd(const OlGePoint3d& end) { m_end = end; }
  OlGeLineSeg3d GetLine() const { return {m_start, m_end}; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;

 protected:
  BBox ComputeBox(TGxDLContext*) override { return {m_start, m_end}; }

 private:
  OlGePoint3d m_start, m_end;
};

// A point, shown by a marker of constant size on the screen.
class TGxDisplayListPoint : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListPoint)
 public:
  enum EKind : std::int32_t { HotPoint = 1, WorkPoint = 5, WorkPointOutline = 6, TSplineVertex = 18 };

  TGxDisplayListPoint(const OlGePoint3d& position, std::int32_t kind) : m_position(position), m_kind(kind) {}
  explicit TGxDisplayListPoint(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  const OlGePoint3d& GetPosition() const { return m_position; }
  void SetPosition(const OlGePoint3d& position) { m_position = position; }
  std::int32_t GetKind() const { return m_kind; }
  void SetKind(std::int32_t kind) { m_kind = kind; }
  bool IsWeighted() const { return m_weighted; }
  void SetWeighted(bool weighted) { m_weighted = weighted; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;

 protected:
  BBox ComputeBox(TGxDLContext*) override { return {m_position, m_position}; }

 private:
  OlGePoint3d m_position;
  std::int32_t m_kind = HotPoint;
  bool m_weighted = false;
};

// A line of text. Its style is found by number in the text style manager that is in force, else in that of all scenes.
class TGxDisplayListText : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListText)
 public:
  TGxDisplayListText(const WString& text, const OlGePoint3d& position, const OlGeVector3d& direction)
      : m_text(text), m_position(position), m_direction(direction) {}
  explicit TGxDisplayListText(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  const WString& GetString() const { return m_text; }
  void SetString(const WString& text) { m_text = text; }
  const OlGePoint3d& GetPosition() const { return m_position; }
  void SetPosition(const OlGePoint3d& position) { m_position = position; }
  void SetDirection(const OlGeVector3d& direction) { m_direction = direction; }
  void SetTextStyle(std::int32_t fontId) { m_textStyle = fontId; }  // -1: none, drawn with a default font

  // Which point stands at the position, of the rectangle that is as wide as the text and as high as its capitals: row
  // by row from the lower left, 4 is the centre.
  void SetHotSpot(std::int32_t location) { m_hotSpot = location; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;
  void AddToDump(CStringArray& lines) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  struct Frame {
    OlGePoint3d origin;
    OlGeVector3d along, up;
  };
  Frame Baseline(const TGxPrimAttrCtx* attributes) const;   // where the text starts, and unit vectors
  Frame Rectangle(const TGxPrimAttrCtx* attributes) const;  // around all its ink: lower left corner and two sides
  const GRxTextStyle& Style(const TGxPrimAttrCtx* attributes) const;

  WString m_text;
  OlGePoint3d m_position;
  OlGeVector3d m_direction = OlGeVector3d::kXAxis;
  std::int32_t m_textStyle = -1;
  std::int32_t m_hotSpot = 0;
};

// A shaded cone: the tip of an arrow.
class TGxDisplayListCone : public TGxDisplayListItem {
  RSE_CLASS(TGxDisplayListCone)
 public:
  // Apex and base stand on the axis at these distances from the point.
  TGxDisplayListCone(const OlGePoint3d& point, const OlGeVector3d& axis, float apex, float base, float radius)
      : m_point(point), m_axis(axis), m_apex(apex), m_base(base), m_radius(radius) {}
  explicit TGxDisplayListCone(const RSeStream* stream) : TGxDisplayListItem(stream) {}

  const OlGePoint3d& GetPoint() const { return m_point; }

  void OnDraw(TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) override;
  bool OnQualify(TGxDLSelectionContext* context, OlGePoint3d& hit) override;

 protected:
  BBox ComputeBox(TGxDLContext* context) override;

 private:
  struct Facets;
  Facets Tessellate() const;

  OlGePoint3d m_point;
  OlGeVector3d m_axis = OlGeVector3d::kZAxis;
  float m_apex = 0, m_base = 0, m_radius = 0;
};
