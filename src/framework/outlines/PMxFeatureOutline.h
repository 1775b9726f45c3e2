#pragma once

#include "framework/core/Hook.h"
#include "framework/outlines/WireGeometry.h"
#include "host/runtime/RSeNotifier.h"

#include <algorithm>
#include <ranges>
#include <set>

class KWxComponentNode;
class PMxFeatureOutlineCollector;
class RDxAssemblyFeature;
class RDxBrowserCollector;
class RDxFeature;

// The light wireframe of one feature of the model: no node, but an object that is drawn into a view or turned into
// display-list items. Its geometry comes from the hook of its class, at each Refresh.
//
// It belongs to a component node or to a collector. One that was made for a node observes what it shows, and goes with
// it.
class KWTG_API PMxFeatureOutline : public RSeVMeta, public RSeObjectObserver {
  RSE_CLASS(PMxFeatureOutline)
 public:
  enum EFeatureType : std::uint16_t {
    General,
    SingleHole,
    MultiHole,
    RectangularPattern,
    PolarPattern,
    MirrorPattern,
    GeneralComposite,
    Flange,
    Face,
    GeneralAssembly,
    DerivedOccurrence,
    SketchDrivenPattern,
  };
  using CurveCache = WireGeometry::CurveCache;

  PMxFeatureOutline(RSeRef<KWxComponentNode> node, RSeRef<RSeIDed> model, EFeatureType type);
  PMxFeatureOutline(PMxFeatureOutlineCollector* collector, EFeatureType type);
  explicit PMxFeatureOutline(const RSeStream* stream) : RSeVMeta(stream) {}

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;

  // Below the modeling matrix in force. The caller may keep drawn curves in a cache.
  virtual void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) = 0;
  virtual BBox GetBox() const = 0;  // in the outline's own coordinates
  virtual void Refresh() = 0;
  virtual RSeRef<RDxFeature> GetFeature() const = 0;        // empty when it shows something else
  virtual void NotifyDelete(PMxFeatureOutline* going) = 0;  // forgets an outline that is about to go
  virtual void Transform(const OlGeMatrix3d&) {}
  virtual void BuildDisplayList(RSeRef<TGxDisplayList>, const OlGeMatrix3d*) const {}  // the matrix may be null

  EFeatureType GetFeatureType() const { return m_type; }
  void SetFeatureType(EFeatureType type) { m_type = type; }
  void SetComposited() { m_flags |= Composited; }  // shown by a composite outline
  bool IsComposited() const { return m_flags & Composited; }
  void SetSurfaceFlag() { m_flags |= Surface; }
  bool IsSurfaceFeature() const { return m_flags & Surface; }
  void SetAssemblyFeatureFlag() { m_flags |= AssemblyFeature; }
  bool IsAssemblyFeature() const { return m_flags & AssemblyFeature; }

  // Told by whoever comes to own the outline.
  void SetOwner(RSeRef<KWxComponentNode> node);
  void SetOwner(PMxFeatureOutlineCollector* collector);

  bool OnEvent(const RSeEvent* event) override;
  void Erased(void* model) override;

 protected:
  void Observe(RSeRef<RSeIDed> model);

  // Adds a heading with these objects below it, unless there are none.
  static void DumpSection(std::list<IDumpObj*>& children, const WString& heading,
                          const std::vector<IDumpObj*>& objects);

 private:
  enum EFlags : std::uint16_t { Composited = 1, Surface = 2, AssemblyFeature = 4 };

  void LoadMigrate(RSeStream& stream);

  RSeRef<KWxComponentNode> m_node;                    // the owner, or
  PMxFeatureOutlineCollector* m_collector = nullptr;  // this one
  EFeatureType m_type = General;
  std::uint16_t m_flags = 0;
};

// Takes an outline out of a map that owns it, after all others there have forgotten it. It is the caller's from then.
template <class Map>
void ReleaseOutline(Map& outlines, PMxFeatureOutline* outline) {
  for (auto& [key, other] : outlines | std::views::reverse)  // patterns mostly come after what they show
    if (other.get() != outline) other->NotifyDelete(outline);
  const auto entry = std::ranges::find_if(outlines, [&](const auto& e) { return e.second.get() == outline; });
  if (entry == outlines.end()) return;
  entry->second.release();
  outlines.erase(entry);
}

// An outline that shows others. These have the same owner as itself; there may be null ones among them.
class KWTG_API PMxMemberOutline : public PMxFeatureOutline {
 public:
  using PMxFeatureOutline::PMxFeatureOutline;

  void AddMember(PMxFeatureOutline* member) { m_members.push_back(member); }
  const std::vector<PMxFeatureOutline*>& Members() const { return m_members; }
  bool Shows(const PMxFeatureOutline* outline) const {
    return std::ranges::find(m_members, outline) != m_members.end();
  }

  void KeepMembers(const std::set<const PMxFeatureOutline*>& kept) {
    std::erase_if(m_members, [&](const PMxFeatureOutline* member) { return !kept.contains(member); });
  }

  void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) override;
  BBox GetBox() const override;
  void NotifyDelete(PMxFeatureOutline* going) override { std::erase(m_members, going); }

 protected:
  virtual OlGeMatrix3d PlaceOf(const PMxFeatureOutline&) const { return {}; }  // of a member
  void DumpMembers(std::list<IDumpObj*>& children) const;

  std::vector<PMxFeatureOutline*> m_members;
};
template <>
struct RSeCodec<PMxFeatureOutline*> : RSeCodecSteps {
  static constexpr std::uint32_t c_leastBytes = 4;

  static void Save(const PMxFeatureOutline* outline, RSeStream& stream) { stream._WriteHelper(outline); }
  static void Load(PMxFeatureOutline*& outline, RSeStream& stream) {
    void* index;
    stream.Read(index);
    outline = static_cast<PMxFeatureOutline*>(index);
  }
  static void Fix(PMxFeatureOutline*& outline, RSeMetaContext& context) { context.AddrVector().Fix(outline); }
};

// What the outline classes have in common that stand for one model object of class Model each.
template <class Self, class Model, class Base = PMxFeatureOutline>
class OutlineOf : public Base {
 public:
  OutlineOf(RSeRef<KWxComponentNode> node, RSeRef<Model> model, PMxFeatureOutline::EFeatureType type)
      : Base(node, model, type), m_model(model) {}
  OutlineOf(PMxFeatureOutlineCollector* collector, RSeRef<Model> model, PMxFeatureOutline::EFeatureType type)
      : Base(collector, type), m_model(model) {}
  explicit OutlineOf(const RSeStream* stream) : Base(stream) {}

  void Refresh() override { Self::c_pExtra->Refresh(static_cast<Self*>(this)); }

 protected:
  UTxResult PostRestore(RSeMetaContext&) {
    this->Observe(m_model);
    return {};
  }

  RSeRef<Model> m_model;
};

// Of one feature. Without any wires its box stands in for them.
class KWTG_API PMxSingleFeatureOutline : public OutlineOf<PMxSingleFeatureOutline, RDxFeature> {
  RSE_CLASS(PMxSingleFeatureOutline)
 public:
  class Extra;

  using OutlineOf::OutlineOf;
  PMxSingleFeatureOutline(RSeRef<KWxComponentNode> node, RSeRef<RDxFeature> feature, const BBox& box,
                          const std::vector<OlGeCurve3d*>& curves,
                          const std::vector<std::vector<OlGePoint3d>>& polylines, EFeatureType type);

  const WireGeometry& Wires() const { return m_wires; }
  void SetGeometry(WireGeometry wires, const BBox& box);

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void Draw(TGxGraphicsContext* context, const OlGeMatrix3d& matrix, CurveCache* cache) override;
  BBox GetBox() const override { return m_box; }
  RSeRef<RDxFeature> GetFeature() const override { return m_model; }
  void NotifyDelete(PMxFeatureOutline*) override {}
  void Transform(const OlGeMatrix3d& matrix) override { m_wires.TransformBy(matrix); }  // the box stays as it was
  void BuildDisplayList(RSeRef<TGxDisplayList> list, const OlGeMatrix3d* matrix) const override;

 private:
  friend OutlineOf;
  static HookHead<Extra> c_pExtra;

  BBox m_box;
  WireGeometry m_wires;
};

class KWTG_API PMxSingleFeatureOutline::Extra
    : public HookChain<PMxSingleFeatureOutline::Extra, PMxSingleFeatureOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxSingleFeatureOutline*) {}
  virtual bool IsTessaly() const { return false; }
};

// Of a composite feature, which gathers others in the browser of the model.
class KWTG_API PMxCompositeFeatureOutline
    : public OutlineOf<PMxCompositeFeatureOutline, RDxBrowserCollector, PMxMemberOutline> {
  RSE_CLASS(PMxCompositeFeatureOutline)
 public:
  class Extra;

  using OutlineOf::OutlineOf;

  RSeRef<RDxBrowserCollector> GetCompositeFeature() const { return m_model; }
  bool HasMember(PMxFeatureOutline* outline);  // the hook decides

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  RSeRef<RDxFeature> GetFeature() const override { return {}; }

 private:
  friend OutlineOf;
  static HookHead<Extra> c_pExtra;
};

class KWTG_API PMxCompositeFeatureOutline::Extra
    : public HookChain<PMxCompositeFeatureOutline::Extra, PMxCompositeFeatureOutline::c_pExtra> {
 public:
  virtual void Refresh(PMxCompositeFeatureOutline*) {}
  virtual bool IsTessaly() const { return false; }
  virtual bool HasMember(PMxCompositeFeatureOutline* composite, PMxFeatureOutline* outline);  // marks a member as such
};

// Of a feature of an assembly: its members are the features of the parts that take part, each where its part stands.
class KWTG_API AMxAssemblyFeatureOutline
    : public OutlineOf<AMxAssemblyFeatureOutline, RDxAssemblyFeature, PMxMemberOutline> {
  RSE_CLASS(AMxAssemblyFeatureOutline)
 public:
  class Extra;

  using OutlineOf::OutlineOf;

  RSeRef<RDxAssemblyFeature> GetAssemblyFeature() const { return m_model; }
  bool HasMember(const PMxFeatureOutline* outline) const { return Shows(outline); }
  OlGeMatrix3d GetParticipantTransform(RSeRef<RDxFeature> participant) const;

  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  RSeRef<RDxFeature> GetFeature() const override { return {}; }
  // The members as they are, not where their parts stand.
  void BuildDisplayList(RSeRef<TGxDisplayList> list, const OlGeMatrix3d* matrix) const override;

 private:
  friend OutlineOf;
  static HookHead<Extra> c_pExtra;

  OlGeMatrix3d PlaceOf(const PMxFeatureOutline& member) const override;
};

class KWTG_API AMxAssemblyFeatureOutline::Extra
    : public HookChain<AMxAssemblyFeatureOutline::Extra, AMxAssemblyFeatureOutline::c_pExtra> {
 public:
  virtual void Refresh(AMxAssemblyFeatureOutline*) {}
  virtual OlGeMatrix3d GetParticipantTransform(const AMxAssemblyFeatureOutline*, RSeRef<RDxFeature>) { return {}; }
  virtual bool IsTessaly() const { return false; }
};
