/*
 * Keeps remarks as folders in the model and shows each by a glyph in the scene. The folder holds
 * the truth about the place: dragging a glyph reaches Offset, which moves the folder, whose
 * notification reaches OnEvent, which puts the glyph where the folder now is. The hooks in
 * s_glyphs act for glyphs whose folder is a NoteFolder.
 */
#include "app/annotations/Notebook.h"

#include "app/model/Announce.h"
#include "app/model/Document.h"
#include "app/model/Icons.h"
#include "framework/core/Children.h"
#include "host/graphics/images/GRxMarkerStyle.h"
#include "host/graphics/targets/GRxDrawTarget.h"
#include "host/runtime/RSeGeometryData.h"
#include "host/runtime/RSeRow.h"
#include "host/scene/lists/TGxDisplayListItem.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/view/TGxGraphicsContext.h"

#include <utility>

RSE_REGISTER_FIELDS(NoteFolder, NBxFolder, RSeField(&Self::text), RSeField(&Self::point))

void NoteFolder::MoveBy(const OlGeVector3d& offset) {
  // The point has to change before the notification, since the glyph reads it while it is being
  // notified.
  point = point + offset;
  RSeEvent moved(this, RSeEvent::ObjectChanged, false);
  RSeNotifier::NotifyOf(moved);
}

Notebook::Notebook(Document& document)
    : m_document(document), m_glyphs(FindChild<NBxNoteGlyphGroup>(*document.SceneRoot().GetTarget())) {
  // A group found in the scene is used again, so several notebooks of one document share their
  // glyphs. The document must already have a scene root, which is dereferenced above without a
  // test.
  if (m_glyphs.HasTarget()) return;
  m_glyphs = RSe::New<NBxNoteGlyphGroup>(document.Graphics(), RSe::New<NBxNotebook>(document.Model()));
  document.SceneRoot()->AddChild(m_glyphs);
}

NBxNoteGlyphNode& Notebook::Pin(const WString& text, const OlGePoint3d& point) {
  m_glyphs->CreateChild(m_glyphs, RSe::New<NoteFolder>(m_document.Model(), text, point));
  // Relies on CreateChild putting the new glyph last among the children.
  return *RSe::Cast<NBxNoteGlyphNode>(m_glyphs->GetChildren().back().GetTarget());
}

static NoteFolder* FolderShownBy(const NBxNoteGlyphNode* glyph) {
  return glyph ? RSe::Cast<NoteFolder>(glyph->GetFolder().GetTarget()) : nullptr;
}

NoteFolder* Notebook::FolderOf(const TGxScenePath& picked) {
  return FolderShownBy(RSe::Cast<NBxNoteGlyphNode>(picked.Top().GetTarget()));
}

// As far forward as the picture is drawn, which faces the eye and would sink into a slanted face that it stands on.
static OlGePoint3d BeforeFaces(const OlGePoint3d& point, const TGxSelectionContextBase& pick) {
  constexpr double c_pixels = 3 * GRxMarkerStyle::c_size;
  GRxDrawTarget& target = *pick.GraphicsContext()->GetDrawTarget();
  double depth = 0;
  // Measures a pixel at the depth of the point: the point is projected, moved one pixel sideways
  // and projected back. If that distance is 0.02, the hit moves against the pick direction by 0.06
  // times c_size.
  const OlGePoint2d at = target.WorldToDevice(point, depth);
  const double pixel = target.DeviceToWorld(OlGePoint2d(at.x + 1, at.y), depth).distanceTo(point);
  return point - pick.PickDirection() * (c_pixels * pixel);
}

static class : NBxNoteGlyphNode::Extra {
  void Attach(NBxNoteGlyphNode* glyph, RSeRef<NBxFolder> folder, bool) override {
    if (!FolderShownBy(glyph)) return;
    // The flag belongs to the one static hook object, so the icon is supplied once, at the first
    // attachment of a glyph of ours.
    if (!std::exchange(m_hasIcon, true)) SupplyIcon(NBxNoteGlyphNode::c_picture, u"N", {0.85f, 0.5f, 0.05f, 1});
    glyph->SetLocation(FolderShownBy(glyph)->point);
    // From here on changes of the folder arrive in OnEvent.
    ObserveChanges(folder, glyph);
  }
  bool OnEvent(NBxNoteGlyphNode* glyph, const RSeEvent*) override {
    if (const NoteFolder* folder = FolderShownBy(glyph)) glyph->SetLocation(folder->point);
    return true;
  }
  void Erased(NBxNoteGlyphNode* glyph, void*) override { glyph->Invalidate(false, TGxSceneNode::Appearance); }
  void Offset(NBxNoteGlyphNode* glyph, OlGeVector3d offset) override {
    if (NoteFolder* folder = FolderShownBy(glyph)) folder->MoveBy(offset);
  }
  bool CanDraw(NBxNoteGlyphNode* glyph) override { return FolderShownBy(glyph) != nullptr; }
  void OnSelected(NBxNoteGlyphNode* glyph, TGxSelectionContextBase* pick, const OlGePoint3d& point) override {
    // An area pick gets no hit from here, nor does a glyph with another kind of folder.
    if (FolderShownBy(glyph) && !pick->IsAreaPick()) pick->TakeHit(new TGxSelection({}, BeforeFaces(point, *pick)));
  }

  bool m_hasIcon = false;
} s_glyphs;
