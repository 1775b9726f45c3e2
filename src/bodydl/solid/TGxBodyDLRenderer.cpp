/*
 * Draws a solid body in two ways: whole, at one level, or as single entities that are looked up by
 * identity. The whole-body path settles a level, announces it to the builder, lets BodyDLCutting
 * take over the pass or draw the faces, and makes no populate call of its own. The single-entity
 * path fills what was asked for, announces the level and then draws; if edges are wanted too, it
 * runs once more over the edges of the faces it found. Both keep a BodyInForce alive while
 * drawing, so the attribute context is set up before and cleared after.
 */
#include "bodydl/solid/TGxBodyDLRenderer.h"

#include "bodydl/caps/BLxSourceMeshMap.h"
#include "bodydl/engine/BodyDLDraw.h"
#include "bodydl/solid/BodyDLCutting.h"
#include "bodydl/solid/TGxBodyDLEntity.h"
#include "bodydl/solid/TGxBodyDisplayList.h"
#include "host/modeler/bodies/mix.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/view/TGxDisplayPreferences.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/view/TGxPrimAttrCtx.h"

namespace {

// What the attribute context says of a body while it is drawn: where its cached geometry lies, and whether an analysis
// is shown.
class BodyInForce {
 public:
  BodyInForce(TGxBodyDLBuilder& builder, TGxPrimAttrCtx& attributes, bool usesCachedGeometry = true)
      : m_attributes(attributes) {
    // Set before the early return, so the analysis flag follows the builder even when no cached
    // face and edge resources are handed over.
    m_attributes.SetFlag(TGxPrimAttrCtx::Analysis, builder.HasAspect(BodyDLEngine::AnalysisAspect));
    if (!usesCachedGeometry || builder.HasAspect(BodyDLEngine::NoGeometryResourcesAspect)) return;
    m_attributes.SetFaceResources(builder.CachedSourceMesh().FaceResources());
    m_attributes.SetEdgeResources(builder.CachedSourceMesh().EdgeResources());
  }
  // Runs after an early return in the constructor as well, so the clearing does not depend on
  // resources having been set.
  ~BodyInForce() { m_attributes.ClearGRBodyLOD(); }
  // The destructor of a copy would clear the shared attribute context while the first object is
  // still drawing with it.
  BodyInForce(const BodyInForce&) = delete;
  BodyInForce& operator=(const BodyInForce&) = delete;

 private:
  TGxPrimAttrCtx& m_attributes;
};

bool HasEntities(const TGxBodyDLBuilder& builder) { return builder.GetEntityMap() && builder.GetEntityMap()->Size(); }

// On whose behalf the body is being cut; null outside.
TGxRealizationContext* CuttingPass(const TGxGraphicsContext& graphics) {
  // With GPU capping no pass is reported, even if a capper is attached. The cast gives null for a
  // missing attachment as well as for one of another type.
  if (graphics.UsingGPUCapping()) return nullptr;
  const auto* attached = dynamic_cast<TGxGCAttachedCapper*>(graphics.GetAttachment(TGxGCAttachment::Capper));
  return attached ? attached->Context() : nullptr;
}

// All passes of one realization draw the same level.
std::int32_t LevelToDraw(TGxBodyDLBuilder& builder, TGxGraphicsContext* graphics, TGxRealizationContext* pass) {
  // A negative level in the capper context means none has been chosen yet. If the first draw of a
  // pass chooses 2, it stores 2, and later draws return that without choosing again, even if the
  // view would now give another level.
  if (pass && pass->CapperContext()->Level() >= 0) return pass->CapperContext()->Level();
  const std::int32_t level = TGxBodyDisplayList::ChooseCappingLevel(builder, graphics);
  if (pass) pass->CapperContext()->Level(level);
  return level;
}

}  // namespace

void TGxBodyDLRenderer::Draw(std::int32_t mask, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                             GRxSlicerCapper* capper) {
  if (!HasEntities(m_builder) || !graphics || !attributes) return;
  TGxRealizationContext* pass = CuttingPass(*graphics);
  const std::int32_t level = LevelToDraw(m_builder, graphics, pass);
  m_builder.ShowLevel(level);  // whatever is drawn of it: who realizes the body asks which one it was
  // The bit test binds tighter than the logical and. An incomplete level is left undrawn in such a
  // pass, but it has been announced above all the same.
  const bool needsAll = pass && graphics->SectionState() & TGxGraphicsContext::CompleteLevelsOnly;
  if (needsAll && !m_builder.IsLODComplete(level)) return;

  // Must outlive the DrawBody call, because the lambda there refers to it.
  const BodyDLCutting cutting(m_builder, level, *graphics, *attributes, capper, pass);
  if (cutting.TakesPassWithoutDrawing(mask)) return;
  // Made after the cutting had its chance to take the pass, so the context is not touched for
  // nothing. The cached resources are handed over only when the level is coalesced.
  const BodyInForce body(m_builder, *attributes, m_builder.Levels().IsCoalesced(level));
  DrawBody(m_builder, level, mask, graphics, attributes, capper,
           [&](TGxDisplayList& faces) { cutting.DrawFaces(faces); });
}

// --- Single entities -------------------------------------------------------------------------------------------------

namespace {

struct WantedEntity {
  MIxDualCurrency identity;
  TGxBodyDLEntity* entity;      // null: not in the list
  TGxBodyDLEntity* filledWith;  // may be null: drawn only when it is filled already
};

// An edge is filled together with a face beside it, whose border it follows.
WantedEntity Find(const TGxBodyDLBuilder& builder, const MIxDualCurrency& identity, bool populateItself) {
  TGxBodyDLEntity* entity = builder.GetEntityItem(identity);
  // Stays null for faces and for identities that are not in the list; these are their own filler.
  const MIxCOEDGE coedge = entity && entity->IsEdge() ? mix::get_first_coedge(identity.GetEntity()) : MIxCOEDGE();
  if (coedge.IsNULL()) return {identity, entity, entity};
  TGxBodyDLEntity* face = builder.GetEntityItem({mix::get_face(coedge), MIxDualCurrency::c_anyType});
  // For an edge whose face is not in the list, `populateItself` decides: true fills the edge
  // alone, false leaves the filler null, so that DrawEntities draws the edge without filling it.
  return {identity, entity, face || !populateItself ? face : entity};
}

// Draws entities at the level that suits the view, and fills what they need. Several are merged once, at the end.
void DrawEntities(TGxBodyDLBuilder& builder, std::span<const WantedEntity> wanted, std::int32_t mask,
                  TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes) {
  const TGxBodyDLBuilder::InterruptScope interrupt(builder, graphics);
  const std::int32_t level = builder.TakeLevel(*graphics);
  // Taken before filling, to tell afterwards whether anything was added: if the count was 300 and
  // still is, checking and merging are skipped.
  const std::uint32_t facetCount = builder.GetIncFacetCount(level);
  const bool areSeveral = wanted.size() > 1;
  for (const WantedEntity& each : wanted) {
    // Skips the filling only; the entity is still drawn in the last loop.
    if (!each.filledWith) continue;
    builder.PopulateLevelOfDetail(each.filledWith, level, areSeveral);
    builder.PopulateLevelOfDetail(each.entity, level, areSeveral);  // the face may have had its triangles already
  }
  if (areSeveral && builder.GetIncFacetCount(level) != facetCount) {
    builder.CheckCompleteness(level);
    builder.BuildCoalescedDLs(level);
  }

  // The level to show is asked for after the filling, so the answer can take the new items into
  // account.
  builder.ShowLevel(builder.LevelToShow(*graphics, level));
  const BodyInForce body(builder, *attributes);
  // Every entity must be non-null here; both public methods drop identities that were not found
  // before they call this.
  for (const WantedEntity& each : wanted) DrawBodyEntity(builder, *each.entity, mask, graphics, attributes);
}

std::vector<MIxDualCurrency> EdgesOfFaces(std::span<const WantedEntity> found) {
  // An edge between two of the found faces is listed once for each of them.
  std::vector<MIxDualCurrency> edges;
  for (const WantedEntity& each : found) {
    if (!each.entity->IsFace()) continue;
    for (const MIxEDGE& edge : mix::get_all_edges(MIxFACE(each.identity.GetEntity())))
      edges.emplace_back(edge, MIxDualCurrency::c_anyType);
  }
  return edges;
}

}  // namespace

bool TGxBodyDLRenderer::Draw(const MIxDualCurrency& identity, TGxGraphicsContext* graphics, TGxPrimAttrCtx* attributes,
                             std::int32_t mode, bool populateItself) {
  if (!graphics || !attributes) return false;
  const WantedEntity wanted = Find(m_builder, identity, populateItself);
  if (!wanted.entity) return false;
  DrawEntities(m_builder, {&wanted, 1}, mode, graphics, attributes);
  // Mode 0 has no edge bit, so the inner call cannot recurse further. Its result is ignored: edges
  // missing from the list do not make the face count as missing.
  if (mode & BodyDrawMask::Edges) Draw(EdgesOfFaces({&wanted, 1}), graphics, attributes, 0);
  return true;
}

bool TGxBodyDLRenderer::Draw(std::span<const MIxDualCurrency> identities, TGxGraphicsContext* graphics,
                             TGxPrimAttrCtx* attributes, std::int32_t mode) {
  if (!graphics || !attributes) return false;
  std::vector<WantedEntity> wanted;
  for (const MIxDualCurrency& identity : identities)
    if (const WantedEntity found = Find(m_builder, identity, true); found.entity) wanted.push_back(found);
  if (!wanted.empty()) DrawEntities(m_builder, wanted, mode, graphics, attributes);
  if (mode & BodyDrawMask::Edges) Draw(EdgesOfFaces(wanted), graphics, attributes, 0);
  // Entities that were found are drawn even when others are missing: with three of four found,
  // three are drawn and the result is false. An empty list gives true.
  return wanted.size() == identities.size();
}

bool TGxBodyDisplayList::DrawFace(const MIxDualCurrency& face, TGxGraphicsContext* graphics,
                                  TGxPrimAttrCtx* attributes) {
  // The last argument matters for edges only; a face is its own filler and is filled if need be.
  return m_renderer.Draw(face, graphics, attributes, 0, false);
}

bool TGxBodyDisplayList::DrawEdge(const MIxDualCurrency& edge, TGxGraphicsContext* graphics,
                                  TGxPrimAttrCtx* attributes) {
  const std::uint32_t options = DisplayPreferences().GetFacetingOptions();
  if (!(options & TGxDisplayPreferences::EdgesLeaveRefaceting)) SetRefacetAtWill(GetRefacetAtWill());
  return m_renderer.Draw(edge, graphics, attributes, 0, false);
}

bool TGxBodyDisplayList::DrawSilhouettes(const MIxDualCurrency& face, TGxGraphicsContext* graphics,
                                         TGxPrimAttrCtx* attributes) {
  return m_renderer.Draw(face, graphics, attributes, BodyDrawMask::Silhouettes, false);
}
