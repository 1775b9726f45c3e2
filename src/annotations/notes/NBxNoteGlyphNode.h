/*
 * Declares the scene nodes that show a notebook: a group for the notebook, and in it glyphs for
 * its folders. Both classes forward to a nested Extra, a chain of hooks reached through the static
 * c_pExtra. Its defaults do nothing, so without an override a glyph has no note and no selection
 * and does not draw. A node is made either from its folder or notebook, or from a stream, in which
 * case PostRestore completes it.
 */
#pragma once

#include "annotations/notes/NBxGlyphNode.h"
#include "host/runtime/RSeNotifier.h"
#include "host/scene/lists/TGxSelection.h"

class NBxFolder;
class NBxNote;
class NBxNotebook;

// The glyph of one folder of a notebook. Its hook says what it means, and whether it shows.
class KWTG_API NBxNoteGlyphNode : public NBxGlyphNode, public RSeObjectObserver {
  RSE_CLASS(NBxNoteGlyphNode)
 public:
  class Extra;
  // GetStyleID returns this, so all glyphs of this class share one picture.
  static constexpr std::int32_t c_picture = 0x5BFE;

  explicit NBxNoteGlyphNode(RSeRef<NBxFolder> folder);  // at the origin
  // Leaves the node unattached and uninitialized until PostRestore has run.
  explicit NBxNoteGlyphNode(const RSeStream* stream) : NBxGlyphNode(stream) {}
  ~NBxNoteGlyphNode() override;

  RSeRef<NBxFolder> GetFolder() const { return m_folder; }
  RSeRef<NBxNote> GetNote();
  void DisplayNotebook();
  void Offset(OlGeVector3d offset);

  bool CanDraw() override;
  void OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) override;
  void OnNotSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) override;
  std::int32_t GetStyleID() override { return c_picture; }
  SmartPtr<TGxSelection> CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) override;
  bool OnEvent(const RSeEvent* event) override;
  void Erased(void* subject) override;

 private:
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestore(RSeMetaContext& context);

  // Set by the constructor or by loading, and handed to the hook in Attach and Detach. A clone
  // does not take it over.
  RSeRef<NBxFolder> m_folder;
};

class KWTG_API NBxNoteGlyphNode::Extra : public HookChain<NBxNoteGlyphNode::Extra, NBxNoteGlyphNode::c_pExtra> {
 public:
  virtual RSeRef<NBxNote> GetNote(NBxNoteGlyphNode*) { return {}; }
  virtual RSeRef<NBxNotebook> GetNotebook(NBxNoteGlyphNode*) { return {}; }  // the node never asks
  virtual SmartPtr<TGxSelection> CreateSelection(NBxNoteGlyphNode*, FWxSceneDoc*, const TGxScenePath&) { return {}; }
  virtual void OnSelected(NBxNoteGlyphNode*, TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual void OnNotSelected(NBxNoteGlyphNode*, TGxSelectionContextBase*, const OlGePoint3d&) {}
  virtual void DisplayNotebook(NBxNoteGlyphNode*) {}
  // False by default: a glyph stays hidden until a hook says otherwise.
  virtual bool CanDraw(NBxNoteGlyphNode*) { return false; }
  virtual void Offset(NBxNoteGlyphNode*, OlGeVector3d) {}
  // Called before the node's Initialize. For a created glyph that is inside its constructor, so it
  // is not yet in a group.
  virtual void Attach(NBxNoteGlyphNode*, RSeRef<NBxFolder>, bool /*created*/) {}  // false: loaded
  // Called from the destructor, so a hook must not keep the node beyond this call.
  virtual void Detach(NBxNoteGlyphNode*, RSeRef<NBxFolder>) {}
  virtual bool OnEvent(NBxNoteGlyphNode*, const RSeEvent*) { return false; }
  virtual void Erased(NBxNoteGlyphNode*, void*) {}
  virtual bool IsTessaly() const { return false; }
};

// The glyphs of one notebook.
class KWTG_API NBxNoteGlyphGroup : public NBxGlyphGroup {
  RSE_CLASS(NBxNoteGlyphGroup)
 public:
  class Extra;

  explicit NBxNoteGlyphGroup(RSeRef<NBxNotebook> notebook);
  explicit NBxNoteGlyphGroup(const RSeStream* stream) : NBxGlyphGroup(stream) {}
  ~NBxNoteGlyphGroup() override;

  // Adds the folder's glyph, in the owner's segment, unless it has one.
  void CreateChild(RSeRef<TGxGroupNode> owner, RSeRef<NBxFolder> folder);

  void OnInitialize(RSeRef<RSeIDed> model) override;
  void OnTerminate() override;

 private:
  static HookHead<Extra> c_pExtra;

  UTxResult PostRestore(RSeMetaContext& context);

  // Kept for OnTerminate, which is given no model and passes this to the hook instead.
  RSeRef<NBxNotebook> m_notebook;
};

class KWTG_API NBxNoteGlyphGroup::Extra : public HookChain<NBxNoteGlyphGroup::Extra, NBxNoteGlyphGroup::c_pExtra> {
 public:
  // Called by CreateChild once the glyph is in the group; loading a glyph does not lead here.
  virtual void ChildCreated(RSeRef<NBxNoteGlyphNode>) {}
  virtual void OnInitialize(NBxNoteGlyphGroup*, RSeRef<RSeIDed>) {}
  virtual void OnTerminate(NBxNoteGlyphGroup*, RSeRef<NBxNotebook>) {}
  virtual bool IsTessaly() const { return false; }
};
