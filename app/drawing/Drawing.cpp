/*
 * Creates, loads and saves a drawing document with one sheet, and gives access to the nodes below
 * it. Both constructors offer the services before they fill the database, and call FindSheet once
 * the content is there. Saving brings the items up to date before anything is written.
 */
#include "app/drawing/Drawing.h"

#include "annotations/emblems/TableNodes.h"
#include "app/drawing/SheetSource.h"
#include "app/model/Leftovers.h"
#include "app/view/Canvas.h"
#include "drawingviews/view/DLxHLRViewNode.h"
#include "framework/core/Children.h"
#include "host/framework/documents/FWxLightingStyle.h"

// Of shaded views that are drawn without a window: printed, stored or exported.
static void AddLighting(FWxSceneDoc& document, RSeSegment* segment) {
  auto* style = RSe::New<FWxLightingStyle>(segment, WString(u"Standard"));
  for (const GRxLight& lamp : StandardLamps()) style->AddLight(lamp);
  document.GetStylesManager()->MakeCollection(FBxStylesManager::c_LightingCollection, segment)->AddStyle(style);
}

Drawing::Drawing(const sheet::Paper& paper) {
  OfferServices();
  RSeSegment* segment = m_database.CreateSegment(u"DLSheet1");
  auto* root = RSe::New<TGxGroupNode>(segment);
  segment->AddRoot(root);
  // The directory has to exist before FindSheet, which throws without one.
  DrawingDirectory::MakeIn(m_database);
  AddLighting(m_sceneDoc, segment);
  AddItem<sheet::Sheet>(*root, paper);
  FindSheet();
}

Drawing::Drawing(std::span<const std::uint8_t> stored) {
  SheetSource::CatchUpAll();  // or its items would catch up now, and with this again later
  OfferServices();
  m_database.Restore(stored);
  FindSheet();
  // The list is complete before the loop starts, so nodes that items add while they catch up are
  // not visited.
  for (TGxSceneNode* node : Nodes()) {
    if (auto* table = RSe::Cast<DUxTableNode>(node)) table->Initialize(table->GetTableInstance());
    if (SheetItem* item = SheetItem::ShownBy(*node)) item->CatchUp();
  }
}

RSeBytes Drawing::Save() {
  SheetSource::CatchUpAll();
  // Comes after the sources have caught up, so that the image caches are renewed from the current
  // state.
  for (TGxSceneNode* node : Nodes())
    if (auto* view = RSe::Cast<DLxHLRViewNode>(node)) view->RenewImageCache();
  return m_database.Save();
}

void Drawing::OfferServices() {
  DrawingDirectory::OfferFonts(m_database);
  LeaveOutLeftovers(m_database);
  m_database.Interfaces().Add(UTxGuidForIFxDrawingOptions, &options);
}

void Drawing::FindSheet() {
  if (SceneRoot().HasTarget()) m_sheetNode = FindChild<DLxSheetInstanceNode>(*SceneRoot().GetTarget());
  if (m_sheetNode.HasTarget()) m_sheet = RSeRef<sheet::Sheet>(m_sheetNode->Logical());
  // Refuses a document that lacks the segment, the sheet or the directory. Paper, SheetNode and
  // Directory rely on this and follow their references unchecked.
  if (!Segment() || !m_sheet.HasTarget() || !DrawingDirectory::Of(&SheetNode())) UTX_THROW_BAD_DATA();
}

void Drawing::AddForms(sheet::Title title) {
  // Replaces whatever corner the caller gave with the lower right one of the frame.
  title.corner = {Paper().Frame().max.x, Paper().Frame().min.y, 0};
  Add<sheet::DefaultBorder>({Paper()});
  Add<sheet::TitleBlock>(std::move(title));
}

static void Collect(TGxSceneNode& node, std::vector<TGxSceneNode*>& nodes) {
  // A node comes before its children, and groups are listed too; Items takes its order from this.
  nodes.push_back(&node);
  if (const auto* group = RSe::Cast<TGxGroupNode>(&node))
    for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(*group)) Collect(*child, nodes);
}

std::vector<TGxSceneNode*> Drawing::Nodes() const {
  std::vector<TGxSceneNode*> nodes;
  Collect(SheetNode(), nodes);
  return nodes;
}

// Optimised copies refer to the same layers, so they stay.
void Drawing::ShowLayer(Layer layer, bool visible) {
  // A layer without a style is passed over, but the sheet is still told to refresh its appearance.
  if (FBxLayerStyle* style = Directory().Style(layer).GetTarget()) style->Visible(visible);
  SheetNode().NotifyChanges(TGxSceneNode::Appearance);
}
