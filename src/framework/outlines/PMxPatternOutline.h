#pragma once

#include "framework/outlines/PMxFeatureOutline.h"
#include "host/framework/model/PartObjects.h"
#include "host/scene/view/TGxValue.h"

#include <array>

template <std::size_t N>
inline constexpr bool RSeIsPlainData<std::array<OlGePoint3d, N>> = true;

// Of a pattern, which repeats features: draws its members again for each further occurrence. The first occurrence is
// the features themselves, which have outlines of their own. Of very many only some are drawn (OutlineBudget.h).
class KWTG_API PMxPatternOutline : public OutlineOf<PMxPatternOutline, RDxFeature, PMxMemberOutline> {
  RSE_CLASS(PMxPatternOutline)
 public:
  class Extra;

  PMxPatternOutline(RSeRef<KWxComponentNode> node, RSeRef<RDxFeature> pattern, EFeatureType type, bool ownWires)
      : OutlineOf(node, pattern, type), m_hasOwnWires(ownWires) {}
  PMxPatternOutline(PMxFeatureOutlineCollector* collector, RSeRef<RDxFeature> pattern, EFeatureType type, bool ownWires)
      : OutlineOf(collector, pattern, type), m_hasOwnWires(ownWires) {}
  explicit PMxPatternOutline(const RSeStream* stream) : OutlineOf(stream) {}

  // The seed is occurrence 1. Numbers beyond the pattern's data give the identity.
  virtual OlGeMatrix3d GetOccurenceTransform(std::uint32_t occurrence) const = 0;

  void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) override;
  void DrawOccurence(TGxGraphicsContext* context, std::uint32_t occurrence) const;
  BBox GetBox() const override;  // without the seed
  BBox GetOccurenceBox(std::uint32_t occurrence) const;
  RSeRef<RDxFeature> GetFeature() const override { return m_model; }
  void NotifyDelete(PMxFeatureOutline* going) override;  // forgets composites that show it, too

  // For the hook.
  using Quadrilateral = std::array<OlGePoint3d, 4>;  // two opposite corners, then the other two
  using Segment = std::array<OlGePoint3d, 2>;
  TGX_GET(std::uint32_t, OccurrenceCount, 0)         // the seed included
  TGX_GET(PlainList<Quadrilateral>, Quadrilaterals)  // drawn in each occurrence, as the next two
  TGX_GET(PlainList<Segment>, Segments)
  TGX_GET(PlainList<OlGePoint3d>, Markers)
  TGX_GET(WireGeometry, OwnWires)  // drawn in place of the members by an outline that was made so

 protected:
  // Has the geometry made anew and keeps its box until the next time.
  template <class Refresh>
  void RefreshWith(Refresh refresh) {
    m_isBoxValid = false;
    refresh();
    m_box = GetBox();
    m_isBoxValid = true;
  }

 private:
  friend OutlineOf;
  static HookHead<Extra> c_pExtra;

  void DrawAt(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) const;

  BBox m_box;
  bool m_isBoxValid = false;
  bool m_hasOwnWires = false;
};

class KWTG_API PMxPatternOutline::Extra : public HookChain<PMxPatternOutline::Extra, PMxPatternOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxPatternOutline*) {}
  virtual bool IsTessaly() const { return false; }
};

// What the outlines of the kinds of patterns share; each brings the transform of an occurrence.
template <class Self, class Pattern, PMxFeatureOutline::EFeatureType type>
class PatternOutlineOf : public PMxPatternOutline {
 public:
  PatternOutlineOf(RSeRef<KWxComponentNode> node, RSeRef<Pattern> pattern, bool ownWires)
      : PMxPatternOutline(node, pattern, type, ownWires) {}
  PatternOutlineOf(PMxFeatureOutlineCollector* collector, RSeRef<Pattern> pattern, bool ownWires)
      : PMxPatternOutline(collector, pattern, type, ownWires) {}
  explicit PatternOutlineOf(const RSeStream* stream) : PMxPatternOutline(stream) {}

  void Refresh() override {
    RefreshWith([this] { Self::c_pExtra->Refresh(static_cast<Self*>(this)); });
  }

 protected:
  RSeRef<Pattern> GetPattern() const { return RSe::Cast<Pattern>(m_model.GetTarget()); }
};

// Rows along one or two directions.
class KWTG_API PMxRectangularPatternOutline
    : public PatternOutlineOf<PMxRectangularPatternOutline, RDxRectangularPattern,
                              PMxFeatureOutline::RectangularPattern> {
  RSE_CLASS(PMxRectangularPatternOutline)
 public:
  class Extra;
  struct Direction {
    bool isEnabled = false;
    std::uint32_t count = 1;
    double spacing = 0;  // between neighbours, or from the first to the last when fitted
    OlGeVector3d vector;
    bool isFitted = false;
    bool isLinear = true;             // otherwise the outline has the transforms
    std::array<bool, 3> hookFlags{};  // stored for the hook, which alone knows what they mean
    WireGeometry path{};              // only in old documents, until they are migrated; never used or saved
  };

  using PatternOutlineOf::PatternOutlineOf;
  ~PMxRectangularPatternOutline() override;

  RSeRef<RDxRectangularPattern> GetRectangularPattern() const { return GetPattern(); }
  OlGeMatrix3d GetOccurenceTransform(std::uint32_t occurrence) const override;
  bool IsLinear() const;
  void DeletePaths();  // for the migrator that it waits for

  // For the hook.
  TGX_GET(Direction, Direction1)
  TGX_GET(Direction, Direction2)
  TGX_GET(PlainList<OlGeMatrix3d>, Transforms)  // from occurrence 2 on, for a pattern that is not linear

 private:
  friend PatternOutlineOf;
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  bool m_awaitsMigrator = false;
};

class KWTG_API PMxRectangularPatternOutline::Extra
    : public HookChain<PMxRectangularPatternOutline::Extra, PMxRectangularPatternOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxRectangularPatternOutline*) {}
  // Of linear patterns; along the first direction, then row by row along the second. Each is told as in Direction.
  virtual OlGeMatrix3d GetOccurenceTransform(const bool& isEnabled1, const std::uint32_t& count1,
                                             const double& spacing1, const bool& isFitted1, const bool& hookFlag1a,
                                             const bool& hookFlag1b, const bool& hookFlag1c,
                                             const OlGeVector3d& vector1, const bool& isEnabled2,
                                             const std::uint32_t& count2, const double& spacing2, const bool& isFitted2,
                                             const bool& hookFlag2a, const bool& hookFlag2b, const bool& hookFlag2c,
                                             const OlGeVector3d& vector2, const std::uint32_t& occurrence);
  virtual OlGeMatrix3d GetTransform() { return {}; }  // outlines do not ask
  virtual bool IsTessaly() const { return false; }
};

// Around an axis.
class KWTG_API PMxPolarPatternOutline
    : public PatternOutlineOf<PMxPolarPatternOutline, RDxPolarPattern, PMxFeatureOutline::PolarPattern> {
  RSE_CLASS(PMxPolarPatternOutline)
 public:
  class Extra;

  using PatternOutlineOf::PatternOutlineOf;

  RSeRef<RDxPolarPattern> GetPolarPattern() const { return GetPattern(); }
  OlGeMatrix3d GetOccurenceTransform(std::uint32_t occurrence) const override;

  // For the hook.
  TGX_GET(double, AngleStep, 0)  // radians
  TGX_GET(OlGeVector3d, AxisDirection)
  TGX_GET(OlGePoint3d, AxisPoint)
  TGX_IS(bool, BothDirections, false)    // in turn on one side of the seed and on the other
  TGX_IS(bool, FixedOrientation, false)  // moved, not turned: as the reference point goes round
  TGX_GET(OlGePoint3d, ReferencePoint)

 private:
  friend PatternOutlineOf;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API PMxPolarPatternOutline::Extra
    : public HookChain<PMxPolarPatternOutline::Extra, PMxPolarPatternOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxPolarPatternOutline*) {}
  virtual bool IsTessaly() const { return false; }
};

// Behind a mirror.
class KWTG_API PMxMirrorPatternOutline
    : public PatternOutlineOf<PMxMirrorPatternOutline, RDxMirrorPattern, PMxFeatureOutline::MirrorPattern> {
  RSE_CLASS(PMxMirrorPatternOutline)
 public:
  class Extra;

  using PatternOutlineOf::PatternOutlineOf;

  RSeRef<RDxMirrorPattern> GetMirrorPattern() const { return GetPattern(); }
  OlGeMatrix3d GetOccurenceTransform(std::uint32_t) const override { return OlGeMatrix3d::mirroring(m_MirrorPlane); }

  TGX_GET(OlGePlane, MirrorPlane)  // for the hook

 private:
  friend PatternOutlineOf;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API PMxMirrorPatternOutline::Extra
    : public HookChain<PMxMirrorPatternOutline::Extra, PMxMirrorPatternOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxMirrorPatternOutline*) {}
  virtual bool IsTessaly() const { return false; }
};

// At the points of a sketch.
class KWTG_API PMxSketchDrivenPatternOutline
    : public PatternOutlineOf<PMxSketchDrivenPatternOutline, RDxSketchDrivenPattern,
                              PMxFeatureOutline::SketchDrivenPattern> {
  RSE_CLASS(PMxSketchDrivenPatternOutline)
 public:
  class Extra;

  using PatternOutlineOf::PatternOutlineOf;

  RSeRef<RDxSketchDrivenPattern> GetSketchDrivenPattern() const { return GetPattern(); }
  OlGeMatrix3d GetOccurenceTransform(std::uint32_t occurrence) const override;

  TGX_GET(std::vector<OlGeMatrix3d>, Transforms)  // for the hook; from occurrence 1 on

 private:
  friend PatternOutlineOf;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API PMxSketchDrivenPatternOutline::Extra
    : public HookChain<PMxSketchDrivenPatternOutline::Extra, PMxSketchDrivenPatternOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxSketchDrivenPatternOutline*) {}
  virtual bool IsTessaly() const { return false; }
};
