#pragma once

#include "host/geometry/BBox.h"
#include "host/geometry/OlGePlane.h"
#include "host/graphics/targets/GRxDrawCodes.h"
#include "host/graphics/values/GRxLineStyle.h"
#include "host/runtime/RSeRef.h"
#include "host/scene/view/TGxPrimAttrStack.h"
#include "host/utility/WString.h"

#include <vector>

class TGxTextStyleManager;

// What the attributes below have in common. Their registered fields are their values: two are equal when all fields
// are, and the dump shows each. Those with a ToTarget set something on the draw target: c_state is what they push
// before. The last argument of every constructor is the priority.
template <class T, std::int32_t Type>
class TGxPrimAttrOf : public TGxPrimitiveAttr {
 public:
  using TGxPrimitiveAttr::TGxPrimitiveAttr;

  void OnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  void OnUnApply(GRxDrawTarget* target, TGxPrimAttrCtx* context) override;
  std::int32_t GetPrimitiveType() override { return Type; }
  bool operator==(TGxPrimitiveAttr& other) override;
  void AddToDump(CStringArray& lines) override;
  void AddToXML(TGxXMLContext* xml) const override;
};

// A switch: on or off.
template <class T, std::int32_t Type>
class TGxSwitchPrimAttr : public TGxPrimAttrOf<T, Type> {
 public:
  explicit TGxSwitchPrimAttr(bool on, std::int32_t priority) : TGxPrimAttrOf<T, Type>(priority), m_on(on) {}
  explicit TGxSwitchPrimAttr(const RSeStream* stream) : TGxPrimAttrOf<T, Type>(stream) {}

  bool IsOn() const { return m_on; }
  void SetOn(bool on) { m_on = on; }

 protected:
  bool m_on = true;
};

// Off hides its item, whole lists included.
class TGxVisibilityPrimAttr : public TGxSwitchPrimAttr<TGxVisibilityPrimAttr, TGxPrimitiveAttrType::Visibility> {
  RSE_CLASS(TGxVisibilityPrimAttr)
 public:
  using TGxSwitchPrimAttr::TGxSwitchPrimAttr;
  bool ShowsItem() const override { return m_on; }
};

// Off: the item is not picked.
class TGxSelectablePrimAttr : public TGxSwitchPrimAttr<TGxSelectablePrimAttr, TGxPrimitiveAttrType::Selectable> {
  RSE_CLASS(TGxSelectablePrimAttr)
 public:
  using TGxSwitchPrimAttr::TGxSwitchPrimAttr;
};

class TGxChildrenAreSelectablePrimAttr
    : public TGxSwitchPrimAttr<TGxChildrenAreSelectablePrimAttr, TGxPrimitiveAttrType::ChildrenAreSelectable> {
  RSE_CLASS(TGxChildrenAreSelectablePrimAttr)
 public:
  using TGxSwitchPrimAttr::TGxSwitchPrimAttr;
};

// One number.
template <class T, std::int32_t Type>
class TGxNumberPrimAttr : public TGxPrimAttrOf<T, Type> {
 public:
  TGxNumberPrimAttr(std::int32_t number, std::int32_t priority) : TGxPrimAttrOf<T, Type>(priority), m_number(number) {}
  explicit TGxNumberPrimAttr(const RSeStream* stream) : TGxPrimAttrOf<T, Type>(stream) {}

 protected:
  std::int32_t m_number = 0;
};

// 0 off, 1 hides back faces, 2 front faces.
class TGxFaceCullingPrimAttr : public TGxNumberPrimAttr<TGxFaceCullingPrimAttr, TGxPrimitiveAttrType::FaceCulling> {
  RSE_CLASS(TGxFaceCullingPrimAttr)
 public:
  using TGxNumberPrimAttr::TGxNumberPrimAttr;
  explicit TGxFaceCullingPrimAttr(std::int32_t priority) : TGxNumberPrimAttr(0, priority) {}

  std::int32_t GetMode() const { return m_number; }
  void SetMode(std::int32_t mode) { m_number = mode; }

  static constexpr std::uint32_t c_state = GRxState::FaceCulling;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;
};

// Which child switch lists show. Set anew before each draw.
class TGxSwitchCasePrimAttr : public TGxNumberPrimAttr<TGxSwitchCasePrimAttr, TGxPrimitiveAttrType::SwitchCase> {
  RSE_CLASS(TGxSwitchCasePrimAttr)
 public:
  using TGxNumberPrimAttr::TGxNumberPrimAttr;
  std::int32_t GetCase() const { return m_number; }
  void SetCase(std::int32_t newCase) { m_number = newCase; }
};

// The higher number is nearer.
class TGxDepthPriorityPrimAttr
    : public TGxNumberPrimAttr<TGxDepthPriorityPrimAttr, TGxPrimitiveAttrType::DepthPriority> {
  RSE_CLASS(TGxDepthPriorityPrimAttr)
 public:
  using TGxNumberPrimAttr::TGxNumberPrimAttr;

  static constexpr std::uint32_t c_state = GRxState::DepthPriority;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;
};

// A marker style of the scene manager, by its number.
class TGxMarkerStylePrimAttr : public TGxNumberPrimAttr<TGxMarkerStylePrimAttr, TGxPrimitiveAttrType::MarkerStyle> {
  RSE_CLASS(TGxMarkerStylePrimAttr)
 public:
  using TGxNumberPrimAttr::TGxNumberPrimAttr;
  std::int32_t GetStyle() const { return m_number; }
  void SetStyle(std::int32_t style) { m_number = style; }

  static constexpr std::uint32_t c_state = GRxState::MarkerStyle;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;
};

class TGxLineStylePrimAttr : public TGxPrimAttrOf<TGxLineStylePrimAttr, TGxPrimitiveAttrType::LineStyle> {
  RSE_CLASS(TGxLineStylePrimAttr)
 public:
  explicit TGxLineStylePrimAttr(const GRxLineStyle& style, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_lineStyle(style) {}
  explicit TGxLineStylePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  const GRxLineStyle& GetLineStyle() const { return m_lineStyle; }
  void SetLineStyle(const GRxLineStyle& style) { m_lineStyle = style; }

  // What of the style counts; the rest stays as it is on the draw target.
  enum EAspects : std::int32_t { Weight = 1, Pattern = 2, Scale = 4, All = 7 };
  std::int32_t GetAspects() const { return m_aspects; }
  void SetAspects(std::int32_t mask) { m_aspects = mask; }
  bool CountsBeside(const TGxPrimitiveAttr& winner) const override;  // each aspect has a winner of its own

  static constexpr std::uint32_t c_state = GRxState::LineStyle;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 protected:
  virtual GRxLineStyle StyleToDraw() const { return m_lineStyle; }

  GRxLineStyle m_lineStyle;
  std::int32_t m_aspects = All;
};

// A line style that the colour scheme has a number for, and whose width the scheme then decides.
class TGxColorSchemeLineStylePrimAttr : public TGxLineStylePrimAttr {
  RSE_CLASS(TGxColorSchemeLineStylePrimAttr)
 public:
  TGxColorSchemeLineStylePrimAttr(const GRxLineStyle& style, std::int32_t item, std::int32_t priority)
      : TGxLineStylePrimAttr(style, priority), m_item(item) {}
  explicit TGxColorSchemeLineStylePrimAttr(const RSeStream* stream) : TGxLineStylePrimAttr(stream) {}

  std::int32_t GetItem() const { return m_item; }  // 0: not tied to the scheme

  bool operator==(TGxPrimitiveAttr& other) override;

 private:
  GRxLineStyle StyleToDraw() const override;

  std::int32_t m_item = 0;
};

// Faces without edges: the outline of a slice. Edges without faces: silhouettes only.
class TGxMeshAspectsPrimAttr : public TGxPrimAttrOf<TGxMeshAspectsPrimAttr, TGxPrimitiveAttrType::MeshAspects> {
  RSE_CLASS(TGxMeshAspectsPrimAttr)
 public:
  TGxMeshAspectsPrimAttr(bool faces, bool edges, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_faces(faces), m_edges(edges) {}
  explicit TGxMeshAspectsPrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  bool GetFaces() const { return m_faces; }
  void SetFaces(bool faces) { m_faces = faces; }
  bool GetEdges() const { return m_edges; }

  // Not stored. On: the silhouettes leave out sharp edges, since those are drawn by themselves.
  bool GetOnlySmooth() const { return m_onlySmooth; }
  void SetOnlySmooth(bool only) { m_onlySmooth = only; }

 private:
  bool m_faces = true;
  bool m_edges = true;
  bool m_onlySmooth = false;
};

// The band of depths to draw in, 0 nearest to 1 farthest.
class TGxDepthRangePrimAttr : public TGxPrimAttrOf<TGxDepthRangePrimAttr, TGxPrimitiveAttrType::DepthRange> {
  RSE_CLASS(TGxDepthRangePrimAttr)
 public:
  TGxDepthRangePrimAttr(double nearest, double farthest, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_nearest(nearest), m_farthest(farthest) {}
  explicit TGxDepthRangePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  static constexpr std::uint32_t c_state = GRxState::DepthRange;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  double m_nearest = 0;
  double m_farthest = 1;
};

// An attribute that places its item anew for each view.
class TGxPlacement {
 public:
  // Where the item stands within its frame, which the matrix leads to world space from. Drawing and picking ask alike.
  virtual OlGeMatrix3d Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const = 0;

  // The same for a list with a transform, which may be null: it is placed within that, so the transform still says
  // where it stands.
  OlGeMatrix3d Around(const OlGeMatrix3d* transform, GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const;

  // What of the item's box, in the frame around that transform, holds in every view. It may be empty.
  virtual BBox LastingBox(const BBox&, const OlGeMatrix3d* /*transform*/) const { return {}; }

 protected:
  ~TGxPlacement() = default;
};

// Constant size on the screen: what measures `size` in the model covers so many pixels. The centre stays in place.
class TGxNonScalablePrimAttr : public TGxPrimAttrOf<TGxNonScalablePrimAttr, TGxPrimitiveAttrType::NonScalable>,
                               public TGxPlacement {
  RSE_CLASS(TGxNonScalablePrimAttr)
 public:
  TGxNonScalablePrimAttr(double pixels, const OlGePoint3d& centre, double size, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_pixels(pixels), m_centre(centre), m_size(size) {}
  explicit TGxNonScalablePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  double GetPixels() const { return m_pixels; }
  double GetSize() const { return m_size; }
  void SetSize(double size) { m_size = size; }

  OlGeMatrix3d Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const override;
  BBox LastingBox(const BBox& box, const OlGeMatrix3d* transform) const override;
  static constexpr std::uint32_t c_state = GRxState::ModelingMatrix;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  double m_pixels = 1;
  OlGePoint3d m_centre;
  double m_size = 1;
};

// Turns its item about the point so that its xy plane lies parallel to the picture, also in perspective.
class TGxBillboardPrimAttr : public TGxPrimAttrOf<TGxBillboardPrimAttr, TGxPrimitiveAttrType::Billboard>,
                             public TGxPlacement {
  RSE_CLASS(TGxBillboardPrimAttr)
 public:
  TGxBillboardPrimAttr(const OlGePoint3d& point, std::int32_t priority) : TGxPrimAttrOf(priority), m_point(point) {}
  explicit TGxBillboardPrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  const OlGePoint3d& GetPoint() const { return m_point; }

  OlGeMatrix3d Placement(GRxDrawTarget& target, const OlGeMatrix3d& toWorld) const override;
  BBox LastingBox(const BBox& box, const OlGeMatrix3d* transform) const override;
  static constexpr std::uint32_t c_state = GRxState::ModelingMatrix;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  OlGePoint3d m_point;
};

// Where text items find their style. The manager belongs to its document and outlives the attribute's use.
class TGxTextStyleManagerPrimAttr
    : public TGxPrimAttrOf<TGxTextStyleManagerPrimAttr, TGxPrimitiveAttrType::TextStyleManager> {
  RSE_CLASS(TGxTextStyleManagerPrimAttr)
 public:
  TGxTextStyleManagerPrimAttr(TGxTextStyleManager* manager, std::int32_t priority);
  explicit TGxTextStyleManagerPrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  TGxTextStyleManager* GetTextStyleManager() const;  // may be null
  void SetTextStyleManager(TGxTextStyleManager* manager);

 private:
  RSeRef<TGxTextStyleManager> m_manager;
};

// An opacity in place of the colours' own, or relative to it.
class TGxTransparencyOverridePrimAttr
    : public TGxPrimAttrOf<TGxTransparencyOverridePrimAttr, TGxPrimitiveAttrType::TransparencyOverride> {
  RSE_CLASS(TGxTransparencyOverridePrimAttr)
 public:
  TGxTransparencyOverridePrimAttr(float alpha, bool relative, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_alpha(alpha), m_relative(relative) {}
  explicit TGxTransparencyOverridePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  float Opacity(float own) const { return m_relative ? own * m_alpha : m_alpha; }

  static constexpr std::uint32_t c_state = GRxState::Color | GRxState::Material | GRxState::Transparency;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  float m_alpha = 1;
  bool m_relative = false;
};

// Cuts its item with a plane in model space. Several in force all cut: here nobody wins.
class TGxSlicingPlanePrimAttr : public TGxPrimAttrOf<TGxSlicingPlanePrimAttr, TGxPrimitiveAttrType::SlicingPlane> {
  RSE_CLASS(TGxSlicingPlanePrimAttr)
 public:
  TGxSlicingPlanePrimAttr(const OlGePlane& plane, std::int32_t priority) : TGxPrimAttrOf(priority), m_plane(plane) {}
  explicit TGxSlicingPlanePrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  const OlGePlane& GetPlane() const { return m_plane; }
  void SetPlane(const OlGePlane& plane) { m_plane = plane; }
  bool CountsBeside(const TGxPrimitiveAttr&) const override { return true; }

  static constexpr std::uint32_t c_state = 0;
  void ToTarget(GRxDrawTarget& target, const TGxPrimAttrCtx& context) const;

 private:
  OlGePlane m_plane;
};

// Has every leaf drawn several times, each time under one pass's stack.
class TGxMultiPassPrimAttr : public TGxPrimAttrOf<TGxMultiPassPrimAttr, TGxPrimitiveAttrType::MultiPass> {
  RSE_CLASS(TGxMultiPassPrimAttr)
 public:
  explicit TGxMultiPassPrimAttr(std::int32_t priority) : TGxPrimAttrOf(priority) {}
  explicit TGxMultiPassPrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  void AddPass(SmartPtr<TGxPrimAttrStack> pass);
  std::int32_t Size() const { return static_cast<std::int32_t>(m_passes.size()); }
  const SmartPtr<TGxPrimAttrStack>& At(std::int32_t index) const { return m_passes[index]; }

  // PlainFirst: once without any pass, then once for each pass whose stack is not empty.
  enum EMode : std::int32_t { PassesOnly = 0, PlainFirst = 1 };
  std::int32_t GetMode() const { return m_mode; }
  void SetMode(std::int32_t mode) { m_mode = mode; }

  std::size_t Hash() override;

 private:
  std::int32_t m_mode = PassesOnly;
  std::vector<SmartPtr<TGxPrimAttrStack>> m_passes;
};

// The label of a work plane and the two points between which it stands.
class TGxWorkplaneLabelPrimAttr
    : public TGxPrimAttrOf<TGxWorkplaneLabelPrimAttr, TGxPrimitiveAttrType::WorkplaneLabel> {
  RSE_CLASS(TGxWorkplaneLabelPrimAttr)
 public:
  TGxWorkplaneLabelPrimAttr(const OlGePoint3d& from, const OlGePoint3d& to, const WString& label, std::int32_t priority)
      : TGxPrimAttrOf(priority), m_from(from), m_to(to), m_label(label) {}
  explicit TGxWorkplaneLabelPrimAttr(const RSeStream* stream) : TGxPrimAttrOf(stream) {}

  void Update(const OlGePoint3d& from, const OlGePoint3d& to, const WString& label) {
    m_from = from, m_to = to, m_label = label;
  }
  const OlGePoint3d& GetFrom() const { return m_from; }
  const OlGePoint3d& GetTo() const { return m_to; }
  const WString& GetLabel() const { return m_label; }
  bool IsLabelEmpty() const { return m_label.empty(); }

 private:
  OlGePoint3d m_from, m_to;
  WString m_label;
};
