#pragma once

#include "framework/nodes/KWxGlyphNode.h"

#include <list>

class KWxConstraintInterfaceVisAttribute;
class RSeMetaContext;
class UTxResult;

// The glyph of a point where a component is ready for one end of a constraint. It is a child of the component's node,
// and shows in those occurrences that the user can work with just now (InterfaceAttributes.h).
class KWTG_API KWxCompInterfaceNode : public KWxGlyphNode {
  RSE_CLASS(KWxCompInterfaceNode)
 public:
  class Extra;
  enum EConstraintType : std::uint32_t { Composite = 8 };  // 0 to 7 are the application's kinds of constraints
  using Members = std::list<RSeRef<KWxCompInterfaceNode>>;

  // Each kind has five pictures, whose resources count up from these.
  static constexpr std::int32_t c_firstImages[] = {4841, 4831, 4821, 4856, 4836, 4846, 4851, 4826};

  KWxCompInterfaceNode() : KWxGlyphNode(OlGePoint3d()) {}
  KWxCompInterfaceNode(FWxSceneDoc*, RSeRef<RSeIDed> logical, OlGePoint3d location, EConstraintType type);
  explicit KWxCompInterfaceNode(const RSeStream* stream) : KWxGlyphNode(stream) {}
  KWxCompInterfaceNode(const KWxCompInterfaceNode&) = default;  // is not initialised
  KWxCompInterfaceNode& operator=(const KWxCompInterfaceNode&) = default;
  ~KWxCompInterfaceNode() override;

  EConstraintType GetInterfaceType() const { return m_type; }
  const BBox& GetBoundingBox() const { return m_box; }  // as a document had it

  void Render(TGxRenderContext* context) override;
  bool IsVisible(TGxSceneContext* context) override;
  void OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) override;
  std::int32_t GetStyleID() override { return c_firstImages[0]; }
  void LoadImages(GRxMarkerStyle* style) override;
  std::int32_t ImageID(TGxRenderContext* context) override;
  SmartPtr<TGxSelection> CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) override;

  virtual void SetLogical(RSeRef<RSeIDed> logical) { m_logical = logical; }  // the node stays tied to the former
  virtual RSeRef<RSeIDed> GetLogical() { return m_logical; }

  // Only composites have members.
  virtual void AddMember(RSeRef<KWxCompInterfaceNode>) {}
  virtual void RemoveMember(RSeRef<KWxCompInterfaceNode>) {}
  virtual void RemoveAllMembers() {}
  virtual void GetMembers(Members&) {}
  virtual std::uint64_t ChildCount() const { return 0; }

 private:
  enum ERole : std::int32_t { Unconcerned = 0, OfActiveComponent = 1, OneLevelBelow = 2 };
  static HookHead<Extra> c_pExtra;

  static std::int32_t GetRoleInCurrentContext(TGxSceneContext* context);
  static bool AreConsumableKopletsVisible(TGxSceneContext* context);
  bool Matches(const KWxConstraintInterfaceVisAttribute& sought, const TGxScenePath& own) const;

  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostRestoreMigrate(RSeMetaContext& context);

  RSeRef<RSeIDed> m_logical;
  BBox m_box;
  EConstraintType m_type{};
};

class KWTG_API KWxCompInterfaceNode::Extra
    : public HookChain<KWxCompInterfaceNode::Extra, KWxCompInterfaceNode::c_pExtra> {
 public:
  virtual bool CtorInit(KWxCompInterfaceNode*, FWxSceneDoc*) { return true; }
  virtual void OnSelected(KWxCompInterfaceNode*, TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual SmartPtr<TGxSelection> CreateSelection(KWxCompInterfaceNode*, FWxSceneDoc*, const TGxScenePath&);  // null
  virtual bool IsTessaly() const { return false; }
  virtual bool IsKopletVisibilityEnabled() { return false; }  // of the active component's own interfaces
  virtual std::int32_t ImageID(KWxCompInterfaceNode* node, TGxRenderContext*);  // by its type; of composites too
  virtual bool IsUnderEdit(KWxCompInterfaceNode*, KWxConstraintInterfaceVisAttribute*, TGxSceneContext*) {
    return false;
  }
};

// Several interfaces that are joined at once. It does not own them.
class KWTG_API KWxCompositeCompInterfaceNode : public KWxCompInterfaceNode {
  RSE_CLASS(KWxCompositeCompInterfaceNode)
 public:
  class Extra;

  KWxCompositeCompInterfaceNode(FWxSceneDoc* document, RSeRef<RSeIDed> logical, OlGePoint3d location)
      : KWxCompInterfaceNode(document, logical, location, Composite) {}
  explicit KWxCompositeCompInterfaceNode(const RSeStream* stream) : KWxCompInterfaceNode(stream) {}

  void OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) override;
  SmartPtr<TGxSelection> CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) override;

  void AddMember(RSeRef<KWxCompInterfaceNode> member) override { m_members.push_back(member); }
  void RemoveMember(RSeRef<KWxCompInterfaceNode> member) override;  // once
  void RemoveAllMembers() override { m_members.clear(); }
  void GetMembers(Members& members) override { members = m_members; }
  std::uint64_t ChildCount() const override { return m_members.size(); }

 private:
  static HookHead<Extra> c_pExtra;

  Members m_members;
};

class KWTG_API KWxCompositeCompInterfaceNode::Extra
    : public HookChain<KWxCompositeCompInterfaceNode::Extra, KWxCompositeCompInterfaceNode::c_pExtra> {
 public:
  virtual bool CtorInit(KWxCompInterfaceNode*, FWxSceneDoc*) { return true; }
  virtual void OnSelected(KWxCompInterfaceNode*, TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual SmartPtr<TGxSelection> CreateSelection(KWxCompInterfaceNode*, FWxSceneDoc*, const TGxScenePath&);  // null
  virtual bool IsTessaly() const { return false; }
};
