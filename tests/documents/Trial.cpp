/*
 * Puts bytes through what an application does with a document, and answers whether they were
 * loaded or refused. Try sorts them by content into cache, assembly, drawing or part. Documents
 * are then looked at through a Window, described, saved, and loaded again from what they saved;
 * caches are opened in place of their assembly. Once something has loaded, exceptions leave Try,
 * except where a class refuses to be cloned. Trials write files of fixed names into the shared
 * component folder, so two at once would overwrite each other's. StoredAfterLooks sorts documents
 * likewise, but gives what they store after mere looking.
 */
#include "tests/documents/Trial.h"

#include "app/cached/CachedAssembly.h"
#include "app/cached/CachedPreview.h"
#include "app/cached/CachedWorkspace.h"
#include "app/drawing/Drawing.h"
#include "app/drawing/Printer.h"
#include "app/drawing/SheetView.h"
#include "app/drawingviews/ViewedModel.h"
#include "app/model/Part.h"
#include "app/view/Picking.h"
#include "host/cachedgraphics/CGxCacheFile.h"
#include "host/graphics/software/GRxSoftwareTarget.h"
#include "host/graphics/values/GRxDevice.h"
#include "host/platform/CStringArray.h"
#include "host/platform/Files.h"
#include "host/runtime/RSeClone.h"
#include "host/scene/lists/TGxFrustumContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxVisualStyle.h"
#include "host/scene/view/TGxXMLContext.h"
#include "host/scene/walk/TGxSceneWalk.h"
#include "tests/documents/Surroundings.h"
#include "tests/support/ForgedCache.h"

#include <cstring>
#include <optional>
#include <stdexcept>
#include <unordered_set>

namespace {

using ByteSpan = std::span<const std::uint8_t>;

// --- Looking ---------------------------------------------------------------------------------------------------------

class Window {
 public:
  explicit Window(RSeRef<TGxSceneNode> root, CachedAssembly* cached = nullptr) : m_root(root), m_walk(root, &m_view) {
    if (cached) cached->ShowIn(m_walk, m_view);
  }
  // The cut hangs on the scene and would outlast the window. The root is asked for first, as it
  // may have gone before.
  ~Window() {
    if (m_section && m_root.HasTarget()) m_root->DetachAttribute(m_section);
  }

  // What lies on no sheet looks the same in every print pass, but pictures show only in theirs.
  void Look(Manner manner = Manner::Plain, std::uint32_t printPasses = PrintImages1) {
    // Lines and cuts stay with the window, so a later plain look still has them.
    if (manner == Manner::InLines) ShowLines();
    if (manner == Manner::Cut) Cut();
    m_view.GetCamera().SetPositionTargetUpVector({4, -7, 16}, {}, {0, 0, 1});
    // 4 to 3 is the shape of the 32 by 24 display.
    m_view.GetCamera().Fit(m_walk.Bounds(), 4.0 / 3);
    m_walk.Frame();
    Pick();
    if (manner == Manner::InLines) PrintPasses(m_walk, m_view, printPasses);
  }

  // Needs a Look before it, which places the camera. The same view is then drawn again at another
  // tolerance.
  void LookCloser() {
    m_view.SetModelTolerance(1e-3);
    m_walk.Frame();
  }

  // Faces and edges, and whatever stands on a sheet.
  void Highlight() {
    TGxSelectionContextBase pick(&m_view);
    AimAt(pick, {0.5, 0.5}, 8);
    m_walk.Select(&pick);
    Selection faces(m_root);
    SheetHighlight nodes(m_root);
    faces.Add(pick.Hits());
    for (const TGxSelectionContextBase::Hit& hit : pick.Hits()) nodes.Add(hit.path);
    // Both observers are locals, so they have to be taken off the walk before this method ends.
    m_walk.AddObserver(&faces);
    m_walk.AddObserver(&nodes);
    m_walk.Frame();
    m_walk.RemoveObserver(&nodes);
    m_walk.RemoveObserver(&faces);
  }

 private:
  void ShowLines() {
    using enum TGxRenderStyle::ERenderStyle;
    m_style.EnabledSilhouettes(true);
    m_style.TexturesOnOff(true);
    // The view is given an address, so the style is a member, declared before the view and thus
    // destroyed after it.
    m_view.SetVisualStyle(&m_style);
    m_view.SetRenderStyle(HiddenLines | Vertices | Silhouettes, true);
    m_view.SetRenderStyle(Shaded, false);
    m_view.GetCamera().SetProjectionType(GRxCamera::Perspective);
  }

  // For one use per window: m_section remembers a single cut, and only that one is detached at the
  // end.
  void Cut() {
    auto* section = RSe::New<TGxSceneSliceCapAttr>(RSe::Unsaved(m_root));
    m_section = section;
    section->SetSlicingMode(TGxSceneSliceCapAttr::OnePlane);
    section->SetPlane(0, OlGePlane({0.4, 0, 0}, OlGeVector3d::kXAxis));
    m_root->AttachAttribute(m_section);
  }

  // Under the cursor, and all on one side of a plane.
  void Pick() {
    TGxSelectionContextBase pick(&m_view);
    AimAt(pick, {0.5, 0.5}, 8);
    m_walk.Select(&pick);
    TGxFrustumContext area;
    area.AddPlane({0.4, 0, 0}, OlGeVector3d::kXAxis);
    pick.Frustum(&area);
    m_walk.Select(&pick);
  }

  RSeRef<TGxSceneNode> m_root;
  SmartPtr<TGxAttribute> m_section;
  // The order of these members matters: the target is made with the display, the view with the
  // target, and the walk with the view.
  GRxDisplay m_display{{0, 0, 32, 24}};
  GRxSoftwareTarget m_target{&m_display};
  TGxVisualStyle m_style;
  TGxGraphicsContext m_view{&m_target};
  TGxSceneWalk m_walk;
};

// As a browser does in which everything is opened once: objects may show those above them.
void Dump(IDumpObj& object, std::unordered_set<const IDumpObj*>& opened) {
  std::list<WString> names;
  RSeDumpAttrs attributes;
  std::list<IDumpObj*> children;
  object.Dump_Name(names);
  object.Dump_Attributes(attributes);
  object.Dump_Children(IDumpObj::AllChildren, {}, children);
  for (IDumpObj* child : children) {
    // A temporary child is deleted here once it has been dumped. It is not noted as opened,
    // because the next temporary may get the same address; all others are noted, and null is
    // passed over.
    const std::unique_ptr<IDumpObj> temporary(child && child->Dump_IsTemporary() ? child : nullptr);
    if (temporary || (child && opened.insert(child).second)) Dump(*child, opened);
  }
}

// Whether the scene shows them or not.
template <class F>
void ForEachPlaced(RSeDatabase& database, F f) {
  // The segment itself keeps the place of the walk, so f must not start another one over the same
  // segment.
  for (const auto& segment : database.Segments())
    for (segment->StartWalk(); const RSePlacement* placement = segment->NextPlacement();) f(*placement->Object());
}

// Gathered before anything is done with them, and as references, so that callers can change the
// scene and ask whether a node is still there.
std::vector<RSeRef<TGxSceneNode>> NodesIn(RSeDatabase& database) {
  std::vector<RSeRef<TGxSceneNode>> nodes;
  ForEachPlaced(database, [&](RSeVMeta& object) {
    if (auto* node = dynamic_cast<TGxSceneNode*>(&object)) nodes.push_back(node);
  });
  return nodes;
}

void Describe(RSeDatabase& database) {
  std::unordered_set<const IDumpObj*> opened;
  ForEachPlaced(database, [&](RSeVMeta& object) {
    // Noted here because Dump notes only children. An object already reached through another is
    // not dumped twice.
    if (opened.insert(&object).second) Dump(object, opened);
  });
  for (const RSeRef<TGxSceneNode>& node : NodesIn(database)) {
    CStringArray lines;
    TGxXMLContext xml;
    node->AddToDump(lines);
    node->AddToXML(&xml);
  }
}

// --- Documents -------------------------------------------------------------------------------------------------------

void CloneScene(RSeDatabase& database, TGxGroupNode& root) {
  // The root goes first, so that its clone is the front one, which is looked at below.
  std::vector<RSeVMeta*> sources{&root}, clones;
  for (const RSeRef<TGxSceneNode>& node : NodesIn(database))
    if (node.GetTarget() != &root) sources.push_back(node.GetTarget());
  try {
    // The clones join the root's own segment, and so become part of what Use saves.
    clones = RSeCloneCommander().Copy(sources, RSe::SegmentOf(&root));
  } catch (const UTxException&) {
    return;  // a class may refuse
  }
  Window(dynamic_cast<TGxSceneNode*>(clones.front())).Look();
}

// Answers what it saves.
template <class AnyDocument>
RSeBytes Use(AnyDocument& document, Manner manner) {
  TGxGroupNode& root = *document.SceneRoot().GetTarget();
  Window window(&root);
  window.Look(manner, std::is_same_v<AnyDocument, Drawing> ? c_allPrintPasses : PrintImages1);
  root.NetBoundingBox(nullptr);  // goes down by itself, without the walk's guard against circles
  if (manner == Manner::Changed) {
    CloneScene(document.Database(), root);
    // Gathered after the cloning, so that clones are rebuilt too. A node may be gone by the time
    // its turn comes.
    for (const RSeRef<TGxSceneNode>& node : NodesIn(document.Database()))
      if (node.HasTarget()) node->Invalidate(false, TGxSceneNode::Rebuild);
    window.Look();
  }
  Describe(document.Database());
  RSeBytes saved = document.Save();
  // Comes after the save, which needs the scene whole, and while the window still stands, so that
  // its walk has to bear the loss of the nodes.
  root.RemoveAllChildren();
  return saved;
}

void PlaceAndCache(const WString& name) {
  const WString holder = u"holder.assembly";
  {
    CachedWorkspace workspace(ComponentFolder());
    // The holder has the same name in each trial, so what an earlier one left is removed first.
    DeleteFile(workspace.CachePathOf(holder));
    DeleteFile(workspace.PathOf(holder));
    workspace.NewAssembly(holder).Repeat(name, {}, {Repetition::Row(2, {0, 0, 3})});
    workspace.Save(holder);
  }
  // A second workspace, so that the holder is opened from what was written and not from documents
  // still open in the first.
  CachedWorkspace workspace(ComponentFolder());
  const std::unique_ptr<CachedAssembly> cached = workspace.OpenLightWeight(holder);
  if (!cached) throw std::runtime_error("the assembly around it is lost");
  Window window(&cached->Root(), cached.get());
  window.Look();
  window.Look(Manner::Cut);
}

template <class AnyDocument>
void OnlyLook(AnyDocument& document, std::span<const Manner> looks) {
  for (const Manner look : looks) {
    // A new window for each look, so that lines or a cut do not carry over to the next. Look
    // itself knows only those two manners; the others are plain here.
    Window window(document.SceneRoot());
    window.Look(look, c_allPrintPasses);
    window.LookCloser();
    window.Highlight();
    Describe(document.Database());
  }
}

// Only a UTxException counts as a refusal. Any other exception goes on to the caller.
template <class AnyDocument>
std::unique_ptr<AnyDocument> LoadOrRefuse(ByteSpan bytes) {
  try {
    return std::make_unique<AnyDocument>(bytes);
  } catch (const UTxException&) {
    return nullptr;
  }
}

// Views find their model while the document is changed; otherwise they show what they have stored.
template <class AnyDocument>
Verdict TryAlone(ByteSpan bytes, Manner manner) {
  // Declared in this order so that the document goes first, then the model, and last the workspace
  // whose part the model views.
  Workspace workspace(ComponentFolder());
  std::optional<ViewedModel> model;
  if (manner == Manner::Changed) model.emplace(u"block", *workspace.Open(u"box.part"));
  const std::unique_ptr<AnyDocument> document = LoadOrRefuse<AnyDocument>(bytes);
  if (!document) return Verdict::Refused;
  // Nothing is caught here: a document that was loaded must save bytes that load as well.
  const AnyDocument again(Use(*document, manner));
  return Verdict::Loaded;
}

Verdict TryPart(ByteSpan bytes, Manner manner) {
  const Verdict verdict = TryAlone<Document>(bytes, manner);
  if (verdict == Verdict::Loaded && manner == Manner::Placed) {
    // Places the bytes as they were given, not those that Use saved.
    WriteQuickly(ComponentFolder() + u"tried.part", bytes);
    PlaceAndCache(u"tried.part");
  }
  return verdict;
}

Verdict TryAssembly(ByteSpan bytes, Manner manner) {
  const WString name = u"tried.assembly";
  Workspace workspace(ComponentFolder());
  // Opened from a file in the component folder, beside the parts it may place. Use saves to memory
  // only, so the file still has the given bytes when it is placed below.
  WriteQuickly(workspace.PathOf(name), bytes);
  Document* document = workspace.Open(name);
  if (!document) return Verdict::Refused;
  const Document again(Use(*document, manner), IFxDocument::Assembly);
  if (manner == Manner::Placed) PlaceAndCache(name);
  return Verdict::Loaded;
}

// --- Caches ----------------------------------------------------------------------------------------------------------

// A document without a stamp gets that of its file.
bool Forge(ByteSpan bytes, const CachedWorkspace& workspace) {
  std::vector<std::uint8_t> mended(bytes.begin(), bytes.end());
  // Damaged bytes would otherwise fail on their checksum alone, and what lies behind it would not
  // be tried.
  MendChecksum(mended);
  CGx::CacheFile cache;
  if (!cache.FromBytes(mended)) return false;
  WriteQuickly(workspace.PathOf(CachedSample::c_name), CachedSample::Get().assembly);
  // Stamps are taken after the assembly is written, since that gives its file a new one. A path is
  // cut at its first '#', and one without it is used whole.
  for (CGx::CacheFile::Document& document : cache.documents)
    if (!document.stamp)
      document.stamp = FileStamp(workspace.PathOf(document.path.substr(0, document.path.find(u'#'))));
  WriteQuickly(workspace.CachePathOf(CachedSample::c_name), cache.ToBytes());
  return true;
}

void Edit(CachedAssembly& cached, Window& window) {
  const CachedSample& sample = CachedSample::Get();
  Assembly assembly = cached.Edit();
  assembly.Move(sample.pair, OlGeMatrix3d::translation({1, 1, 1}));
  assembly.SetCount(sample.pattern, 2);
  assembly.RestoreBodies({sample.box});
  window.Look();
  cached.InWorkspace().Save(CachedSample::c_name);  // takes the parts from the former cache
  // The pair goes only now, as the move above needed it. The box is then changed in its own
  // document rather than where it is placed.
  assembly.Delete(sample.pair);
  Part(*cached.InWorkspace().Open(u"box.part")).SetColor({0, 1, 0, 1});
  window.Look();
}

Verdict TryCache(ByteSpan bytes, Manner manner) {
  CachedWorkspace workspace(ComponentFolder());
  if (!Forge(bytes, workspace)) return Verdict::Refused;
  const std::unique_ptr<CachedAssembly> cached = workspace.OpenLightWeight(CachedSample::c_name);
  // The assembly can also be opened without its cache; then the cache was not accepted, which
  // counts as refused.
  if (!cached->IsFromCache()) return Verdict::Refused;
  std::optional<CachedPreview> preview;
  if (manner == Manner::Placed) preview.emplace(*cached, CachedSample::c_name);
  Window window(&cached->Root(), cached.get());
  window.Look(manner);
  std::unordered_set<const IDumpObj*> opened;
  Dump(*cached->Root().GetChildren().back().GetTarget(), opened);
  if (manner == Manner::Changed) Edit(*cached, window);
  return Verdict::Loaded;
}

// Compares UTF-16 text as bytes at any offset: "DLSheet1" is 8 characters and so 16 bytes.
bool Mentions(ByteSpan bytes, std::u16string_view text) {
  return !bytes.empty() && memmem(bytes.data(), bytes.size(), text.data(), text.size() * sizeof(char16_t));
}

}  // namespace

Verdict Try(std::span<const std::uint8_t> bytes, Manner manner) {
  // Called for its effect: the scans must be there before a document looks for them.
  ScanProject();
  // The size is asked first, so that short input is not read past its end. What is no cache and
  // mentions neither segment is tried as a part.
  if (bytes.size() >= 8 && !std::memcmp(bytes.data(), "CGX1", 4)) return TryCache(bytes, manner);
  if (Mentions(bytes, u"AmGraphicsSegment")) return TryAssembly(bytes, manner);
  return Mentions(bytes, u"DLSheet1") ? TryAlone<Drawing>(bytes, manner) : TryPart(bytes, manner);
}

// Asks for bytes that load, as no refusal is answered here.
Sample StoredAfterLooks(std::span<const std::uint8_t> bytes, std::span<const Manner> looks) {
  ScanProject();
  if (Mentions(bytes, u"AmGraphicsSegment")) {
    const WString name = u"looked-at.assembly";
    Workspace workspace(ComponentFolder());
    WriteQuickly(workspace.PathOf(name), bytes);
    OnlyLook(*workspace.Open(name), looks);
    Sample sample;
    // The sample is read back from the file, so it has bytes but no layout, and stays empty if
    // saving fails.
    if (workspace.Save(name)) ReadWholeFile(workspace.PathOf(name), sample.bytes);
    return sample;
  }
  if (Mentions(bytes, u"DLSheet1")) {
    Drawing drawing(bytes);
    OnlyLook(drawing, looks);
    drawing.Save();  // brings its views up to date
    return Sample(drawing.Database());
  }
  Document document(bytes);
  OnlyLook(document, looks);
  Part(document).Save();  // makes its triangles
  return Sample(document);
}
