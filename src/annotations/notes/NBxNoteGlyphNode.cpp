/*
 * Ties the folders of a notebook to the glyphs that stand for them in the scene. A glyph keeps a
 * reference to its folder and passes picking, events, moving and the question of drawing to its
 * hook. New objects are set up by their constructors and loaded ones by PostRestore; both ways end
 * in Initialize, which the destructors answer with Terminate. The group's CreateChild makes the
 * glyphs and keeps them to one for a folder.
 */
#include "annotations/notes/NBxNoteGlyphNode.h"

#include "framework/core/Children.h"
#include "framework/core/Registry.h"
#include "host/framework/model/AnnotationObjects.h"

template <>
struct RSeRow<NBxNoteGlyphNode> {
  using Parent = NBxGlyphNode;
  static constexpr UTxLiteralStr name = u"NBxNoteGlyphNode";
  static constexpr std::tuple fields{RSeField(&NBxNoteGlyphNode::m_folder).NotCloned()};
  static constexpr auto PostRestore = &NBxNoteGlyphNode::PostRestore;
};
RSE_REGISTER(NBxNoteGlyphNode)
KWTG_HOOK(NBxNoteGlyphNode, c_pExtra)

template <>
struct RSeRow<NBxNoteGlyphGroup> {
  using Parent = NBxGlyphGroup;
  static constexpr UTxLiteralStr name = u"NBxNoteGlyphGroup";
  static constexpr std::tuple fields{RSeField(&NBxNoteGlyphGroup::m_notebook).NotCloned()};
  static constexpr auto PostRestore = &NBxNoteGlyphGroup::PostRestore;
};
RSE_REGISTER(NBxNoteGlyphGroup)
KWTG_HOOK(NBxNoteGlyphGroup, c_pExtra)

// --- Glyph -----------------------------------------------------------------------------------------------------------

NBxNoteGlyphNode::NBxNoteGlyphNode(RSeRef<NBxFolder> folder) : NBxGlyphNode(OlGePoint3d()), m_folder(folder) {
  // Attach goes before Initialize, here and in PostRestore, so the hook has met the folder by the
  // time the node initializes.
  c_pExtra->Attach(this, folder, true);
  Initialize(folder);
}

// The stream constructor neither attaches nor initializes; this does both once m_folder has been
// read.
UTxResult NBxNoteGlyphNode::PostRestore(RSeMetaContext&) {
  c_pExtra->Attach(this, m_folder, false);
  Initialize(m_folder);
  return {};
}

NBxNoteGlyphNode::~NBxNoteGlyphNode() {
  // The hook gets the folder while the node is still whole, and before Terminate.
  c_pExtra->Detach(this, m_folder);
  Terminate();
}

RSeRef<NBxNote> NBxNoteGlyphNode::GetNote() { return c_pExtra->GetNote(this); }
void NBxNoteGlyphNode::DisplayNotebook() { c_pExtra->DisplayNotebook(this); }
void NBxNoteGlyphNode::Offset(OlGeVector3d offset) { c_pExtra->Offset(this, offset); }
bool NBxNoteGlyphNode::CanDraw() { return c_pExtra->CanDraw(this); }
bool NBxNoteGlyphNode::OnEvent(const RSeEvent* event) { return c_pExtra->OnEvent(this, event); }
void NBxNoteGlyphNode::Erased(void* subject) { c_pExtra->Erased(this, subject); }

void NBxNoteGlyphNode::OnSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) {
  c_pExtra->OnSelected(this, context, point);
}

void NBxNoteGlyphNode::OnNotSelected(TGxSelectionContextBase* context, const OlGePoint3d& point) {
  c_pExtra->OnNotSelected(this, context, point);
}

SmartPtr<TGxSelection> NBxNoteGlyphNode::CreateSelection(FWxSceneDoc* document, const TGxScenePath& path) {
  return c_pExtra->CreateSelection(this, document, path);
}

// --- Group -----------------------------------------------------------------------------------------------------------

NBxNoteGlyphGroup::NBxNoteGlyphGroup(RSeRef<NBxNotebook> notebook) : m_notebook(notebook) { Initialize(notebook); }
// Terminate has to run here: in a base destructor a virtual call no longer reaches this class's
// OnTerminate.
NBxNoteGlyphGroup::~NBxNoteGlyphGroup() { Terminate(); }

UTxResult NBxNoteGlyphGroup::PostRestore(RSeMetaContext&) {
  Initialize(m_notebook);
  return {};
}

void NBxNoteGlyphGroup::OnInitialize(RSeRef<RSeIDed> model) { c_pExtra->OnInitialize(this, model); }
void NBxNoteGlyphGroup::OnTerminate() { c_pExtra->OnTerminate(this, m_notebook); }

void NBxNoteGlyphGroup::CreateChild(RSeRef<TGxGroupNode> owner, RSeRef<NBxFolder> folder) {
  const auto showsFolder = [&](const NBxNoteGlyphNode& glyph) { return glyph.GetFolder() == folder; };
  // A second call for the same folder finds the first glyph in this group and changes nothing.
  if (!owner.HasTarget() || FindChild<NBxNoteGlyphNode>(*this, showsFolder).HasTarget()) return;
  // The owner only decides where the glyph is stored; its parent is this group.
  auto* glyph = RSe::New<NBxNoteGlyphNode>(owner.GetTarget(), folder);
  if (!glyph) return;
  AddChild(glyph);
  // Comes last so that the hook finds the glyph already in the group. Attach ran earlier, in the
  // glyph's constructor, before this group had it.
  c_pExtra->ChildCreated(glyph);
}
