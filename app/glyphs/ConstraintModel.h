#pragma once

#include "app/assembly/AssemblyModel.h"
#include "host/runtime/RSeNotifier.h"

#include <array>

// What a constraint holds a component by, in the component's frame. It is kept with whoever names it, so that no part
// need be read to show a glyph.
struct Grip {
  RSE_VALUE_CLASS(Grip)
 public:
  std::int32_t face = 0;                          // the modeller's id
  OlGePoint3d point;                              // in the middle of a flat face, or on the axis of a round one
  OlGeVector3d direction = OlGeVector3d::kZAxis;  // its normal, or that axis
};

// Says how two instances of an assembly belong together; there is no solver, so it moves neither. It counts as changed
// when one of them has, and goes when one goes.
class ConstraintModel : public RDxAssyConstraint, private RSeObjectObserver {
  RSE_CLASS(ConstraintModel)
 public:
  enum EKind : std::uint32_t { Mate, Flush, Parallel, Coaxial, Insert };

  struct End {
    RSE_VALUE_CLASS(End)
   public:
    RSeRef<InstanceModel> instance;
    Grip grip;
    WString interface = {};  // of the component, if the constraint has been made from one
  };

  ConstraintModel(std::uint32_t id, EKind kind, const End& first, const End& second, double gap);
  explicit ConstraintModel(const RSeStream* stream) : RDxAssyConstraint(stream) {}

  EKind Kind() const { return m_kind; }
  std::array<const End*, 2> Ends() const { return {&m_first, &m_second}; }
  double Gap() const { return m_gap; }  // between flat faces

  bool IsShown() const { return m_isShown; }
  void SetShown(bool shown);

  void Delete();  // and tells the instances, which are freer now

 private:
  UTxResult PostRestore(RSeMetaContext&);
  void ObserveInstances();
  bool OnEvent(const RSeEvent*) override;
  void Erased(void*) override { Delete(); }

  EKind m_kind = Mate;
  End m_first, m_second;
  double m_gap = 0;
  bool m_isShown = true;
};

// By which glyphs tell the kinds apart.
const char16_t* SignOf(ConstraintModel::EKind kind);
