#pragma once

#include "host/scene/nodes/TGxSceneAttributes.h"
#include "modelnodes/glyphs/KWxCompInterfaceNode.h"

class RDxAssyConstraint;
class RDxConstraint;

// --- Which glyphs of interfaces show ---------------------------------------------------------------------------------

// The user has picked an interface and seeks its partner: only those show that would fit.
class KWTG_API KWxConstraintInterfaceVisAttribute : public TGxOccSpecAttribute {
  RSE_CLASS(KWxConstraintInterfaceVisAttribute)
 public:
  KWxConstraintInterfaceVisAttribute(KWxCompInterfaceNode::EConstraintType type, const TGxScenePath& picked)
      : m_type(type), m_picked(picked) {}
  explicit KWxConstraintInterfaceVisAttribute(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  KWxCompInterfaceNode::EConstraintType GetInterfaceType() const { return m_type; }
  const TGxScenePath& GetScenePath() const { return m_picked; }
  std::uint64_t DrawingKey() const override { return 0; }

 private:
  KWxCompInterfaceNode::EConstraintType m_type{};
  TGxScenePath m_picked;
};

// On an instance's node, these two show the interfaces of its component: while it is selected, and for good.
class KWTG_API KWxKopletSelectionContextAttr : public TGxAttribute {
  RSE_CLASS(KWxKopletSelectionContextAttr)
 public:
  using TGxAttribute::TGxAttribute;
  std::uint64_t DrawingKey() const override { return 0; }
};

class KWTG_API KWxKopletVisibilityContextAttr : public TGxAttribute {
  RSE_CLASS(KWxKopletVisibilityContextAttr)
 public:
  using TGxAttribute::TGxAttribute;
  std::uint64_t DrawingKey() const override { return 0; }
};

// --- Single occurrences of interfaces --------------------------------------------------------------------------------

// Comes out of a document with the lowest priority.
class KWTG_API KWxInterfaceVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxInterfaceVisibilityAttr)
 public:
  static constexpr std::int32_t c_lowest = -1;

  explicit KWxInterfaceVisibilityAttr(bool visible = true, std::int32_t priority = c_lowest);
  explicit KWxInterfaceVisibilityAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}

 private:
  void LoadMigrate(RSeStream&) { SetVisibility(true); }
  UTxResult PostRestore(RSeMetaContext& context);
};

// Hides an interface while a constraint uses it. Says nothing in a document that ignores such attributes.
class KWTG_API KWxInterfaceNeverVisibleAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxInterfaceNeverVisibleAttr)
 public:
  KWxInterfaceNeverVisibleAttr(const RSeRef<RDxConstraint>& constraint, bool visible, std::int32_t priority);
  explicit KWxInterfaceNeverVisibleAttr(const RSeStream* stream) : TGxSceneVisibilityAttr(stream) {}

  RSeRef<RDxConstraint> GetConstraint() const { return m_constraint; }
  void SetUse(bool use);  // and the priority with it

  bool IsVisible() override { return !m_isUsed || TGxSceneVisibilityAttr::IsVisible(); }
  bool IsVisibilityAttr() const override { return !IsIgnored(); }
  const TGxScenePath* GetOccurrencePath() override;
  std::vector<TGxScenePath> GetExceptionPaths() override;
  bool HasBadPendingPathTarget() override;
  bool HasBadExceptionPathTarget() override;
  void Dump_Attributes(RSeDumpAttrs& attrs) override;
  void Dump_Children(ChildrenType kind, const WString& name, std::list<IDumpObj*>& children) override;
  void AddToDump(CStringArray& lines) override;

 private:
  bool IsIgnored() const;
  void Load(RSeStream&) { m_isUsed = true; }

  RSeRef<RDxConstraint> m_constraint;
  bool m_isUsed = false;
};

// Names the constraint that an interface has become part of.
class KWTG_API KWxInterfaceResultAttr : public TGxOccSpecAttribute {
  RSE_CLASS(KWxInterfaceResultAttr)
 public:
  explicit KWxInterfaceResultAttr(const RSeRef<RDxAssyConstraint>& constraint);
  explicit KWxInterfaceResultAttr(const RSeStream* stream) : TGxOccSpecAttribute(stream) {}

  RSeRef<RDxAssyConstraint> GetAssyConstraint() const { return m_constraint; }
  bool IsUsed() const { return m_isUsed; }
  void SetUse(const bool& use) { m_isUsed = use; }
  std::uint64_t DrawingKey() const override { return 0; }

 private:
  void Load(RSeStream&) { m_isUsed = true; }

  RSeRef<RDxAssyConstraint> m_constraint;
  bool m_isUsed = false;
};

class KWTG_API KWxInterfaceResultVisibilityAttr : public TGxSceneVisibilityAttr {
  RSE_CLASS(KWxInterfaceResultVisibilityAttr)
 public:
  using TGxSceneVisibilityAttr::TGxSceneVisibilityAttr;
};
