/*
 * Declares the picture node of an embedded object and the hook through which a container can
 * replace its steps. The node calls the hook on loading, saving, cloning, drawing, moving and
 * picking, and the default hook keeps the id and the item in the node's own fields.
 */
#pragma once

#include "framework/core/Hook.h"
#include "host/platform/CRect.h"
#include "host/scene/nodes/TGxImageNode.h"
#include "host/utility/UTxResult.h"

class FWxOleClientItem;
class RSeCloneCommander;
class RSeMetaContext;
class TGxGraphicsContext;
struct IUnknown;

// Shows an embedded object of the document as a picture. The hook ties it to the document's container.
class KWTG_API KWxOleImageNode : public TGxImageNode {
  RSE_CLASS(KWxOleImageNode)
 public:
  class Extra;

  KWxOleImageNode() = default;
  explicit KWxOleImageNode(const RSeStream* stream) : TGxImageNode(stream) {}
  ~KWxOleImageNode() override;

  FWxOleClientItem* GetCntrItem() const { return m_pCntrItem; }
  void SetCntrItem(FWxOleClientItem* item);  // null changes nothing
  std::uint32_t GetItemId() const { return m_itemId; }

  void Render(TGxRenderContext* context) override;
  BBox BoundingBox(TGxSceneContext* context) override;
  void SetMatrix(const OlGeMatrix3d& matrix) override;
  void OnSelect(TGxSelectionContextBase* context, OlGePoint3d& point) override;

 private:
  // It calls the hook through the private c_pExtra.
  friend class KWxOleLogicalCtxt;
  static HookHead<Extra> c_pExtra;

  bool IsDrawnIn(const TGxGraphicsContext& graphics) const;

  void Save(RSeStream& stream);
  void Load(RSeStream& stream);
  void LoadMigrate(RSeStream& stream);
  UTxResult PostRestore(RSeMetaContext& context);
  UTxResult PostClone(KWxOleImageNode* source, RSeCloneCommander* commander);

  FWxOleClientItem* m_pCntrItem = nullptr;  // borrowed
  // Names the storage that holds the object; this is what a document keeps of it.
  std::uint32_t m_itemId = 0;
  // Whether AddImageProvider has been called for the provider; not saved.
  bool m_bProviderAdded = false;
};

class KWTG_API KWxOleImageNode::Extra : public HookChain<Extra, c_pExtra> {
 public:
  virtual WString GetLogicalName(KWxOleImageNode* node);
  virtual IUnknown* GetExtendedLogicalContext(KWxOleImageNode*) { return nullptr; }
  // A hook derived outside this class cannot reach m_itemId, so its override has to call this one
  // for the id to be kept.
  virtual void Init(KWxOleImageNode* node, std::uint32_t itemId) { node->m_itemId = itemId; }
  virtual void Save(KWxOleImageNode* node, RSeStream& stream);  // must write the id, as 32 bits, and nothing else
  virtual void PostRestore(KWxOleImageNode* node, RSeMetaContext&) { GiveProvider(*node); }
  // Called once the clone's provider is cleared; an override must call GiveProvider if the clone
  // is to have one.
  virtual void PostClone(KWxOleImageNode* /*clone*/, KWxOleImageNode* /*source*/, RSeCloneCommander*) {}
  virtual void SetCntrItem(KWxOleImageNode* node, FWxOleClientItem* item) { node->m_pCntrItem = item; }
  // False stops both drawing and OnSelect.
  virtual bool IsValidItem(KWxOleImageNode*) { return true; }
  virtual void RemoveImageProvider(KWxOleImageNode*, GRxImageProvider*) {}
  // Called from BoundingBox and not when the provider is set. If no box is asked for,
  // RemoveImageProvider can come without it.
  virtual void AddImageProvider(KWxOleImageNode*, GRxImageProvider*) {}
  virtual void SetItemPosition(KWxOleImageNode*, const CRect&) {}  // in thousandths of the model's unit, y upwards
  virtual void OnSelect(KWxOleImageNode*, TGxSelectionContextBase*, OlGePoint3d&) {}

 protected:
  static void GiveProvider(KWxOleImageNode& node);  // for its present size and transparency
};
