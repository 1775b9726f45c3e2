/*
 * Sets up the line styles, fonts and partition that the sheets of a document share, and finds them
 * again from an object in that document. MakeIn builds a segment with two roots in a fixed order.
 * Of and the font service go from an object to its database, then to the segment by name, then to
 * the root by number. Style answers from the list the constructor filled, where a layer's number
 * is its position.
 */
#include "app/drawing/DrawingDirectory.h"

#include "annotations/sheet/DLxTextStyleManager.h"
#include "app/model/Features.h"
#include "host/framework/services/IFxStandardUtil.h"
#include "host/modeler/bodies/MIxPartition.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/runtime/RSeRow.h"

RSE_REGISTER_FIELDS(DrawingDirectory, DLxDrawing, RSeField(&Self::m_layers), RSeField(&Self::m_partition))

namespace {

constexpr const char16_t* c_segmentName = u"DlDirectorySegment";
// These count the AddRoot calls in MakeIn: a root added before them would shift both and break the
// lookups.
enum ERoot : std::uint32_t { FontsRoot = 1, DirectoryRoot };

struct StandardLayer {
  const char16_t* name;
  GRxLineStyle::EDraftingType type;
  double width;
  GRxColor color = {0, 0, 0, 1};
};
// Kept in the order of Layer, as Style uses the enumerator as an index; the assertion below checks
// the count but not the order. Widths are centimetres, so 0.05 is the 0.5 mm of an outline.
constexpr StandardLayer c_standardLayers[] = {{u"Outline", GRxLineStyle::Continuous, 0.05},
                                              {u"Hidden", GRxLineStyle::Dashed, 0.025},
                                              {u"Centre", GRxLineStyle::Chain, 0.025},
                                              {u"Hatching", GRxLineStyle::Continuous, 0.025},
                                              {u"Annotation", GRxLineStyle::Continuous, 0.025},
                                              {u"Form", GRxLineStyle::Continuous, 0.025},
                                              {u"Construction", GRxLineStyle::Dashed, 0.018, {0.35f, 0.6f, 0.9f, 1}}};
static_assert(std::size(c_standardLayers) == static_cast<std::size_t>(Layer::Count));

RSeIDed* RootOf(const RSeDatabase* document, ERoot root) {
  const RSeSegment* segment = document ? document->FindSegment(c_segmentName) : nullptr;
  return segment ? segment->Root(root).GetTarget() : nullptr;
}

// Holds no state and looks the manager up from the owner on each call, so one object can serve
// several documents.
class : public IFxStandardUtil {
  TGxTextStyleManager* GetTextStyleManager(RSeRef<RSeIDed> owner) override {
    return RSe::Cast<TGxTextStyleManager>(RootOf(RSe::DatabaseOf(owner), FontsRoot));
  }
} s_standard;

}  // namespace

DrawingDirectory::DrawingDirectory() : m_partition(RSe::New<MIxPartition>(this)) {
  for (const StandardLayer& standard : c_standardLayers) {
    auto* layer = RSe::New<FBxLayerStyle>(this, WString(standard.name));
    layer->Color(standard.color);
    layer->LineStyle(GRxLineStyle::Drafting(standard.type, standard.width));
    m_layers.push_back(layer);
  }
}

DrawingDirectory& DrawingDirectory::MakeIn(RSeDatabase& document) {
  RSeSegment* segment = document.CreateSegment(c_segmentName);
  segment->AddRoot(RSe::New<DLxTextStyleManager>(segment));
  auto* directory = RSe::New<DrawingDirectory>(segment);
  segment->AddRoot(directory);
  OfferFonts(document);
  return *directory;
}

DrawingDirectory* DrawingDirectory::Of(const RSeVMeta* object) {
  return RSe::Cast<DrawingDirectory>(RootOf(RSe::DatabaseOf(object), DirectoryRoot));
}

void DrawingDirectory::OfferFonts(RSeDatabase& document) {
  document.Interfaces().Add(UTxGuidForIFxStandardUtil, &s_standard);
}

RSeRef<FBxLayerStyle> DrawingDirectory::Style(Layer layer) const {
  // A negative value turns into a huge index here, so the one comparison below catches both ends.
  const auto index = static_cast<std::size_t>(layer);
  return index < m_layers.size() ? m_layers[index] : nullptr;
}
