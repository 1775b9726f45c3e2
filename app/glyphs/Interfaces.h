#pragma once

#include "app/glyphs/Constraints.h"
#include "modelnodes/glyphs/KWxCompInterfaceNode.h"

#include <list>
#include <optional>

class Part;
class TGxAttribute;

// One end of a constraint that a part has ready. No other of the part has its name.
class InterfaceModel : public RDxNode {
  RSE_CLASS(InterfaceModel)
 public:
  InterfaceModel(const WString& named, ConstraintModel::EKind ofKind, const Grip& at)
      : name(named), kind(ofKind), grip(at) {}
  explicit InterfaceModel(const RSeStream* stream) : RDxNode(stream) {}

  WString name;
  ConstraintModel::EKind kind = ConstraintModel::Mate;
  Grip grip;
};

KWxCompInterfaceNode& AddInterface(Part& part, const WString& name, ConstraintModel::EKind kind, const Grip& grip);
// Joins all its members at once, each with that of the same place in the partner.
KWxCompInterfaceNode& AddCompositeInterface(Part& part, const OlGePoint3d& at,
                                            const KWxCompInterfaceNode::Members& members);

// The instance shows its interfaces without being selected. That is stored. False without such an instance.
bool KeepInterfacesShown(const Assembly& assembly, std::uint32_t instance, bool shown = true);

// While it lives, the user works with interfaces: with those of the assembly's own instances, or with those of the part
// that is edited in place. Those that a constraint uses are hidden. Nothing of it is stored.
class InterfaceSession : private RSeObjectObserver {
 public:
  explicit InterfaceSession(const Assembly& assembly, const InstanceIds& edited = {});
  ~InterfaceSession() override;
  InterfaceSession(const InterfaceSession&) = delete;
  InterfaceSession& operator=(const InterfaceSession&) = delete;

  void Select(std::uint32_t instance);  // shows its interfaces; 0: none

  // Of the path of a picked glyph. After the first, only those show that fit it, on all other instances. The second
  // makes the constraints; none when it does not fit, and the search goes on. Observers may have deleted some.
  bool SeekPartnerOf(const TGxScenePath& picked);
  std::vector<RSeRef<ConstraintModel>> JoinWith(const TGxScenePath& picked);

 private:
  // An attribute that is on a node while this lives.
  class Attached {
   public:
    Attached(TGxSceneNode& node, TGxAttribute* attribute);
    ~Attached();
    Attached(const Attached&) = delete;
    Attached& operator=(const Attached&) = delete;

   private:
    RSeRef<TGxSceneNode> m_node;
    SmartPtr<TGxAttribute> m_attribute;
  };

  void HideUsed();
  void Hide(ConstraintModel& constraint, const ConstraintModel::End& end);
  void Erased(void*) override { HideUsed(); }  // a constraint

  RSeRef<AMxAssmNode> m_root;
  TGxScenePath m_first;
  std::optional<Attached> m_role, m_selection, m_search;
  std::list<Attached> m_used;
};
