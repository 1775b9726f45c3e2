// A drawing view in documents, old ones included, and its copies.

#include "annotations/sheet/SheetMigration.h"
#include "drawingviews/view/DLxBodyDisplayList.h"
#include "drawingviews/view/DLxHLRViewNodeExtra.h"
#include "framework/core/Registry.h"
#include "framework/nodes/TGxPersistentImage.h"
#include "host/runtime/RSeDatabase.h"

#include <cstdio>

// The fields stand in the order in which they are stored, and LoadMigrate reads the older layouts
// by hand in that same order. Whoever adds, drops or moves a field has to raise the version and
// give LoadMigrate a branch for the layout that was current until then.
template <>
struct RSeRow<DLxHLRViewNode> {
  using N = DLxHLRViewNode;
  using Parent = DLxViewNode;
  static constexpr UTxLiteralStr name = u"DLxHLRViewNode";
  static constexpr UTxGUID guid{0x8A6D1381, 0x11D1, 0x6B56, {0x60, 0x00, 0x38, 0xBD, 0x86, 0x1C, 0x3C, 0xB0}};
  static constexpr std::uint16_t version = 18;
  static constexpr std::tuple fields{RSeField(&N::m_viewFlags),
                                     RSeField(&N::m_faceList).Followed().ClonedAlong(),
                                     RSeField(&N::m_referenceBodyList).Followed().ClonedAlong(),
                                     RSeField(&N::m_browserViewName),
                                     RSeField(&N::m_cachedImage),
                                     RSeField(&N::m_eViewStyle),
                                     RSeField(&N::m_imageCacheBox),
                                     RSeField(&N::m_lightingStyleId)};
  static constexpr auto BeforeSave = &N::BeforeSave;
  static constexpr auto Save = &N::Save;
  static constexpr auto Load = &N::Load;
  static constexpr auto LoadMigrate = &N::LoadMigrate;  // older versions hold things that have gone since
  static constexpr auto PostRestore = &N::PostRestore;
  static constexpr auto PostRestoreMigrate = &N::PostRestoreMigrate;
  static constexpr auto Clone = &N::Clone;
  static constexpr auto PostClone = &N::PostClone;
};
RSE_REGISTER(DLxHLRViewNode)

void DLxHLRViewNode::BeforeSave(RSeStream&) {
  UnsetViewFlag(ImageIsValid);
  m_eViewStyle = GetViewStyle();
  // The box of the bodies is no stored field. Without a placed image it travels in
  // m_imageCacheBox, and PostRestore takes it out again. With a placed image that field keeps what
  // it holds.
  if (!HasPlacedImage()) m_imageCacheBox = m_persistentShadedModelBBox;
}

// The body lists forget their kinds when they are saved. Filling the children again gives them back.
void DLxHLRViewNode::Save(RSeStream&) { TerminateRasterNode(false); }

// The scale is not stored, so it starts anew at 1. LoadMigrate calls this too, as a first step.
void DLxHLRViewNode::Load(RSeStream&) { m_cachedScale = 1; }

// A picture that is out of date does not tell where the bodies are.
UTxResult DLxHLRViewNode::PostRestore(RSeMetaContext&) {
  if (!HasPlacedImage() || m_cachedImage->IsValid()) m_persistentShadedModelBBox = m_imageCacheBox;
  RenewRasterNodes();
  return {};
}

// The raster nodes are not among the stored fields. They are built again after a restore and after
// a copy, and the old ones have to go first.
void DLxHLRViewNode::RenewRasterNodes() {
  TerminateRasterNode(true);
  InitializeRasterNode();
}

// --- Older versions --------------------------------------------------------------------------------------------------

template <class M>
static M Read(RSeStream& stream) {
  // Also called for its effect on the stream alone: a result that is thrown away moves past an
  // item that has no member any more.
  M value{};
  RSeCodec<M>::Load(value, stream);
  return value;
}

void DLxHLRViewNode::LoadMigrate(RSeStream& stream) {
  const std::uint16_t version = StoredVersionIn(stream);
  if (version == 0) throw UTxException(UTxException::c_badStoredData, "metaDLxViewNodes", 308);
  const auto between = [version](int first, int last) { return version >= first && version <= last; };
  // Reads one bool from the stream whatever the flag is. With c_dropped it sets nothing and merely
  // keeps the reading in step.
  const auto readFlag = [&](std::uint32_t flag) { SetViewFlag(Read<bool>(stream) ? flag : 0); };
  constexpr std::uint32_t c_dropped = 0;

  Load(stream);
  // Cleared first because readFlag only adds flags. From version 16 on they come as one word
  // instead.
  m_viewFlags = 0;
  if (version >= 16) {
    m_viewFlags = Read<std::uint32_t>(stream);
    m_faceList = Read<BodyLists>(stream);
  } else {
    readFlag(HasContent);
    readFlag(c_dropped);
    m_faceList = Read<BodyLists>(stream);
    readFlag(c_dropped);
    readFlag(UsesParent);
  }
  // Each step must take exactly what its version wrote, or the rest of the stream is misread.
  // Version 5, for example, has two flags, the face lists, two more flags, the reference lists,
  // two dropped flags and the name, and ends there.
  if (version >= 2) m_referenceBodyList = Read<BodyLists>(stream);
  if (version == 3) Read<BodyLists>(stream);
  if (between(4, 5)) readFlag(c_dropped), readFlag(c_dropped);
  if (version >= 5) m_browserViewName = Read<WString>(stream);
  if (version >= 6) m_cachedImage = Read<RSeOwningRef<TGxPersistentImage>>(stream);
  if (version >= 7) m_eViewStyle = Read<DLxViewEnums::EViewStyleEnumValue>(stream);
  if (version >= 9) m_imageCacheBox = Read<BBox>(stream);
  if (between(10, 11)) Read<BBox>(stream);
  if (between(13, 15)) readFlag(Shaded);
  if (between(14, 15)) readFlag(Raster);
}

UTxResult DLxHLRViewNode::PostRestoreMigrate(RSeMetaContext& context) {
  const std::uint16_t version = context.GetMT()->Version();
  QueueOldView(version);
  DeriveFlagsOfOldView(version);
  // Has to come before PostRestore, which may copy this box to m_persistentShadedModelBBox.
  if (version == 9 || version == 10)  // their box was on the sheet
    m_imageCacheBox = m_imageCacheBox.TransformedBy(Matrix(nullptr).inverse());
  // Bodies behind an empty place move up: of A, nothing and B, B goes from index 2 to 1. This
  // happens before PostRestore sets up the raster nodes.
  if (version <= 16)
    for (BodyLists* lists : {&m_faceList, &m_referenceBodyList})
      std::erase_if(*lists, [](const RSeRef<DLxBodyDisplayList>& list) { return !list.HasTarget(); });
  return PostRestore(context);
}

// The one with the graphics of the sheet whose number the name of the view's own segment tells.
static RSeSegment* GraphicsSegmentOfSheet(RSeSegment* own) {
  if (!own || !own->GetDatabase()) return own;
  int sheet = 0;
  // Nine digits at most, so the number fits an int. A name that starts with DLSheet12 leads to
  // DLSheet12DLSegment. One without a number is looked up as sheet 0, and when nothing is found
  // the view's own segment serves.
  if (std::sscanf(ToUtf8(own->Name()).c_str(), "DLSheet%9d", &sheet) != 1) sheet = 0;
  RSeSegment* found = own->GetDatabase()->FindSegment(Format(u"DLSheet%dDLSegment", sheet));
  return found ? found : own;
}

// For the application, which has the migrators.
void DLxHLRViewNode::QueueOldView(std::uint16_t version) {
  RSeMetaType* type = RSeMeta<DLxHLRViewNode>::Get();
  // The tests are not exclusive. A view of version 1 is queued twice, under 1 and under 4, while
  // versions 2 to 4 are queued under 4 alone.
  if (version == 1) QueueForMigration(this, GraphicsSegmentOfSheet(RSe::SegmentOf(this)), {type, 1});
  if (version <= 4) QueueInSceneSegment(this, {type, 4});
  if (version == 7 && c_pExtra->IsTessaly()) QueueInSceneSegment(this, {type, 8});
}

// The application knows what kind of view it is. A viewer has to guess.
void DLxHLRViewNode::DeriveFlagsOfOldView(std::uint16_t version) {
  // Covers just the versions for which LoadMigrate finds no such flag: Shaded is stored from 13 on
  // and Raster from 14 on. Outside the application, version 9 and older go by the style, and 10 to
  // 12 by whether there is a picture.
  constexpr std::int32_t c_formerShadedStyle = 3;
  if (c_pExtra->IsTessaly()) {
    if (version <= 12 && IsShaded(nullptr)) SetViewFlag(Shaded);
    if (version <= 13 && IsRasterView()) SetViewFlag(Raster);
  } else if (version <= 9) {
    if (m_eViewStyle == c_formerShadedStyle) SetViewFlag(Shaded);
  } else if (version <= 12) {
    if (m_cachedImage.HasTarget()) SetViewFlag(Shaded);
  }
}

// --- Copies ----------------------------------------------------------------------------------------------------------

void DLxHLRViewNode::PreClone(RSeCloneCommander* commander) const {
  for (const BodyLists* lists : {&m_faceList, &m_referenceBodyList})
    for (const RSeRef<DLxBodyDisplayList>& list : *lists)
      if (list.GetTarget()) list->MapParentForClone(commander);
}

UTxResult DLxHLRViewNode::Clone(DLxHLRViewNode* clone, RSeCloneCommander*) {
  // The copy must not pass for one with a valid picture, and its scale starts at 1 as after
  // loading. The box of the bodies is no registered field, so it is copied by hand.
  clone->UnsetViewFlag(ImageIsValid);
  clone->m_cachedScale = 1;
  clone->m_persistentShadedModelBBox = m_persistentShadedModelBBox;
  return {};
}

UTxResult DLxHLRViewNode::PostClone(DLxHLRViewNode*, RSeCloneCommander*) {
  RenewRasterNodes();
  return {};
}
