/*
 * Gathers how an assembly wants its occurrences to look (hidden, coloured, partly switched off,
 * moved), carries that through the cache file and puts it on cached nodes. LooksOf reads the live
 * nodes and attributes into a map from occurrence path to look, and AddLooks merges the maps of
 * nested assemblies into one for the whole scene. StoreLooks turns looks into flat records in the
 * application data of the cache; StoredLooks reads them back and gives nothing at all if the bytes
 * do not fit. ShownLooks::Show applies a merged map to the scene and keeps it, so that the next
 * call can undo what is no longer wanted.
 */
#include "app/cached/CachedLooks.h"

#include "app/assembly/Assembly.h"
#include "app/assembly/OccurrenceLooks.h"
#include "app/cached/AttributesSetAside.h"
#include "app/cached/CacheStructure.h"
#include "cachedgraphics/base/CachedAttributes.h"
#include "cachedgraphics/scene/AMxCachedGraphicsComponentNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "framework/attributes/NodeAttributes.h"
#include "framework/attributes/VisibilityAttributes.h"
#include "host/scene/retained/TGxCachedGraphicsSceneNode.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

static void TakeColor(const PMxPartDrawAttr& attribute, OccurrenceLook& look) {
  // An attribute whose style has no target leaves the colour as it was, yet its priority is still
  // taken.
  if (const RSeRef<FWxRenderingStyle> style = attribute.GetPartMaterial(); style.HasTarget())
    look.color = style->GetRenderAttributes().GetColor();
  look.colorPriority = attribute.GetPriority().value;
}

static void TakePlace(const AMxPositionOverrideAttribute& position, const UTxGUID& state, Looks& looks) {
  if (!position.IsValid() || position.IsTransient()) return;
  // A null id stands for all positional states. With another id the place counts just while that
  // state is the present one, and goes to placeInState, so that both can be known for one
  // occurrence.
  const bool isInAll = position.GetPRId().IsNull();
  if (!isInAll && position.GetPRId() != state) return;
  OccurrenceLook& look = looks[Below(UFRxPassiveOccPath(position.GetOccurrenceOverride()->GetOccurrencePath()),
                                     position.GetPositionOverride()->GetNodeId())];
  (isInAll ? look.place : look.placeInState) = position.GetOverrideMatrix();
}

// Of one occurrence.
static void TakeSwitches(TGxAttribute& attribute, Looks& looks) {
  // Zero means that the attribute switches nothing off. Returning here keeps the map free of
  // entries for it.
  const std::uint32_t kinds = KindsSwitchedOffBy(attribute);
  if (!kinds) return;
  if (const auto* single = dynamic_cast<const OccurrenceIds*>(&attribute)) {
    looks[single->Ids()].switchedOff |= kinds;
  } else if (const TGxScenePath* path = attribute.GetReach().path) {
    // A path that ends in something other than a component instance has no occurrence to be filed
    // under, and is passed over.
    const bool isOccurrence = RSe::Cast<AMxComponentInstanceNode>(path->Top().GetTarget());
    if (isOccurrence) looks[UFRxPassiveOccPath(OccurrenceAlong(*path))].switchedOff |= kinds;
  }
}

Looks LooksOf(const Assembly& assembly) {
  Looks looks;
  for (const InstanceModel* instance : assembly.Model().Instances()) {
    const AMxComponentInstanceNode* node = assembly.NodeOf(instance->Id());
    if (!node || !node->Attributes()) continue;
    OccurrenceLook look;
    look.isHidden = !KWxUserVisibilityAttr::IsNodeUserVisible(node);
    if (const auto color = FindAttr<PMxPartDrawAttr>(*node)) TakeColor(*color, look);
    look.switchedOff = SwitchesInForce(*node).KindsOff();
    // A look that equals the default gets no entry, so an instance missing from the map is one
    // with nothing special about it.
    if (look != OccurrenceLook()) looks[Below({}, instance->Id())] = look;
  }
  if (!assembly.Node().Attributes()) return looks;
  // The empty path stands for the assembly itself.
  if (const std::uint32_t kinds = SwitchesInForce(assembly.Node()).KindsOff()) looks[{}].switchedOff = kinds;
  // These attributes sit on the assembly's node but name occurrences by their ids, which may lie
  // deeper than its own instances. Visibility and colour found here replace what the instance's
  // node said above, while switches add to it.
  for (const SmartPtr<TGxAttribute>& attribute : *assembly.Node().Attributes())
    if (auto* shown = RSe::Cast<OccurrenceVisibility>(attribute.get()))
      looks[shown->Ids()].isHidden = !shown->IsVisible();
    else if (const auto* color = RSe::Cast<OccurrenceColor>(attribute.get())) TakeColor(*color, looks[color->Ids()]);
    else if (const auto* position = RSe::Cast<AMxPositionOverrideAttribute>(attribute.get()))
      TakePlace(*position, assembly.Model().GetPositionalState(), looks);
    else TakeSwitches(*attribute, looks);
  return looks;
}

Looks LooksInFileOf(const Assembly& assembly) {
  AttributesSetAside momentary;
  const auto isStored = [](const TGxAttribute& attribute) { return RSe::CanPersist(&attribute); };
  momentary.TakeFrom(assembly.Node(), isStored);
  for (const InstanceModel* instance : assembly.Model().Instances())
    if (const AMxComponentInstanceNode* node = assembly.NodeOf(instance->Id())) momentary.TakeFrom(*node, isStored);
  // The result is complete before momentary is destroyed, so LooksOf reads the nodes while the
  // attributes are still set aside.
  return LooksOf(assembly);
}

void AddLooks(Looks& all, const UFRxPassiveOccPath& at, const Looks& inner) {
  // Call this for outer assemblies before inner ones: the first colour and the first place stay.
  // If the outermost colours 3/7 and the assembly at 3 colours its own 7, both meet at 3/7 and the
  // outermost wins. Hiding and switching off add up instead. placeInState is not carried over, so
  // the caller has to settle it into place beforehand.
  for (const auto& [path, look] : inner) {
    OccurrenceLook& known = all[Below(at, path)];
    known.isHidden |= look.isHidden;
    known.switchedOff |= look.switchedOff;
    if (!known.place) known.place = look.place;
    if (known.color) continue;
    known.color = look.color;
    known.colorPriority = look.colorPriority;
  }
}

// --- In the cache: a record for each look, followed by its ids and its place -----------------------------------------
//
// Older programs take the last record of an occurrence. What is switched off there comes before it in one of its own,
// and so does the place in all positional states if the present one has another.

namespace {

// Written byte for byte, so its layout is the file format. Ten fields of four bytes make 40
// without padding; with a path of two ids and no place a look takes 48.
struct StoredLook {
  enum EPlace : std::uint32_t { Nowhere, InAllStates, InPresentState };

  std::uint32_t document = 0, ids = 0, isHidden = 0, hasColor = 0, hasPlace = Nowhere;
  std::int32_t colorPriority = 0;  // or else what is switched off
  float color[4] = {};

  bool IsOfSwitches() const { return !isHidden && !hasColor && !hasPlace; }
};
static_assert(std::endian::native == std::endian::little);

template <class T>
void Append(std::vector<std::uint8_t>& bytes, const T& value) {
  const auto* first = reinterpret_cast<const std::uint8_t*>(&value);
  bytes.insert(bytes.end(), first, first + sizeof value);
}

template <class T>
bool Take(std::span<const std::uint8_t>& bytes, T& value) {
  // On false neither the bytes nor the value have changed. On success the span moves on, so that
  // successive calls read successive values.
  if (bytes.size() < sizeof value) return false;
  std::memcpy(&value, bytes.data(), sizeof value);
  bytes = bytes.subspan(sizeof value);
  return true;
}

template <class T>
bool AreNumbers(const T& values) {
  // Goes down through nested arrays, so one call checks a whole matrix for infinities and NaN.
  if constexpr (std::is_array_v<T>) return std::ranges::all_of(values, [](const auto& one) { return AreNumbers(one); });
  else return std::isfinite(values);
}

}  // namespace

void StoreLooks(const LooksByDocument& looks, CGx::CacheFile& cache) {
  const auto append = [&](StoredLook stored, const UFRxPassiveOccPath& path) {
    stored.ids = static_cast<std::uint32_t>(path.InstanceIds().size());
    Append(cache.applicationData, stored);
    for (const std::uint32_t id : path.InstanceIds()) Append(cache.applicationData, id);
  };
  for (const auto& [document, ofDocument] : looks)
    for (const auto& [path, look] : ofDocument) {
      // With nothing hidden, coloured or placed, the priority field is free to hold the
      // switched-off kinds as bits. The cast back in StoredLooks restores them, even with the top
      // bit set.
      if (look.switchedOff)
        append({.document = document, .colorPriority = static_cast<std::int32_t>(look.switchedOff)}, path);
      const GRxColor color = look.color.value_or(GRxColor());
      StoredLook stored{.document = document,
                        .isHidden = look.isHidden,
                        .hasColor = look.color.has_value(),
                        .colorPriority = look.colorPriority,
                        .color = {color.red, color.green, color.blue, color.alpha}};
      // Sets hasPlace in the shared record, which the last condition below relies on. With both
      // places two records go out, alike but for the place and its kind.
      const auto appendAt = [&](StoredLook::EPlace kind, const OlGeMatrix3d& place) {
        stored.hasPlace = kind;
        append(stored, path);
        Append(cache.applicationData, place.entry);
      };
      if (look.place) appendAt(StoredLook::InAllStates, *look.place);
      if (look.placeInState) appendAt(StoredLook::InPresentState, *look.placeInState);
      // Reached without a place. A look that has just switches or a bare priority must not be
      // written here: it would read back as a record of switches, and a priority of 2 would
      // replace kinds of 5.
      if (!stored.hasPlace && !stored.IsOfSwitches()) append(stored, path);
    }
}

std::optional<LooksByDocument> StoredLooks(const CGx::CacheFile& cache) {
  LooksByDocument looks;
  for (std::span<const std::uint8_t> bytes = cache.applicationData; !bytes.empty();) {
    StoredLook stored;
    // The document is an index into the cache's own list, so one beyond its end rejects the whole
    // data, as does a record cut short.
    if (!Take(bytes, stored) || stored.document >= cache.documents.size()) return {};
    if (!AreNumbers(stored.color)) return {};
    UFRxPassiveOccPath path;
    // The count comes from the file. Ids are taken one at a time, so a count that is too large
    // ends at the last byte instead of reserving room for it.
    for (std::uint32_t i = 0, id; i < stored.ids; ++i)
      if (Take(bytes, id)) path.PushBack(id);
      else return {};
    OccurrenceLook& look = looks[stored.document][path];
    // Touches the switches alone, and the records handled below leave them alone, so both kinds
    // can fill the same look. Kinds of 5 on a hidden occurrence come as one record with 5 in the
    // priority and a second with isHidden set.
    if (stored.IsOfSwitches()) {
      look.switchedOff = static_cast<std::uint32_t>(stored.colorPriority);
      continue;
    }
    look.isHidden = stored.isHidden;
    look.colorPriority = stored.colorPriority;
    if (stored.hasColor) look.color = GRxColor(stored.color[0], stored.color[1], stored.color[2], stored.color[3]);
    if (!stored.hasPlace) continue;
    OlGeMatrix3d& place = (stored.hasPlace == StoredLook::InPresentState ? look.placeInState : look.place).emplace();
    if (!Take(bytes, place.entry) || !AreNumbers(place.entry)) return {};
  }

  // Older caches have what an assembly hides of its own instances in the metadata alone.
  const CacheStructure structure(cache);
  // The flag is kept by full path, the looks by the assembly that holds the instance. For 3/7 the
  // document at 3 gets a hidden look for its own 7.
  for (const auto& [path, datum] : cache.metaData) {
    if (!datum->IsFlagOn(CGx::InstanceType::HiddenByUser)) continue;
    UFRxPassiveOccPath around = path;
    around.PopBack();
    if (const auto assembly = structure.DocumentAt(around)) looks[*assembly][Below({}, path.Back())].isHidden = true;
  }
  return looks;
}

// --- On cached nodes -------------------------------------------------------------------------------------------------

static void ShowPlace(const UFRxPassiveOccPath& feature, const OccurrenceLook& look,
                      KWxCachedGraphicsSceneBuilder& scene) {
  UFRxPassiveOccPath around = feature;
  around.PopBack();
  const RSeRef<AMxCachedGraphicsInstanceNode> instance(scene.Find(around));
  AMxCachedGraphicsComponentNode* assembly = instance.HasTarget() ? instance->InstancedAssembly() : nullptr;
  if (!assembly) return;
  const RSeRef<TGxCachedGraphicsSceneNode> leaf(assembly->FindChildNode(feature.Back(), 0));
  if (!leaf.HasTarget()) return;
  // Without a place in the look the feature goes back to where its full node has it, or else its
  // cached leaf. That is how a dropped override is undone.
  std::optional<OlGeMatrix3d> place = look.place;
  if (!place && leaf->ShownFullGfxNode()) place = leaf->ShownFullGfxNode()->Matrix(nullptr);
  if (!place && leaf->GetCacheLeaf()) place = leaf->GetCacheLeaf()->matrix;
  if (place && *place != leaf->Matrix(nullptr)) assembly->SetPositionOverride(feature.Back(), *place);
}

FWxRenderingStyle* ShownLooks::StyleOf(const GRxColor& color) {
  // One style serves all nodes of the same colour. Styles are held by pointer, so one handed out
  // stays where it is as more are added.
  for (const std::unique_ptr<FWxRenderingStyle>& style : m_styles)
    if (style->GetRenderAttributes().GetColor() == color) return style.get();
  m_styles.emplace_back(RSe::New<FWxRenderingStyle>(RSe::TransientSegment(), u"Colour"));
  m_styles.back()->SetRenderAttributes(GRxMaterial(color));
  return m_styles.back().get();
}

void ShownLooks::ShowColor(TGxSceneNode& node, const OccurrenceLook& look) {
  if (const auto former = FindAttr<PMxPartDrawAttr>(node)) {
    // Starts as a copy of the wanted look, so the comparison can differ in colour and priority
    // alone. If they agree the attribute stays; otherwise it is detached before a new one is made.
    OccurrenceLook shown = look;
    TakeColor(*former, shown);
    if (look.color && shown == look) return;
    node.DetachAttribute(former);
  }
  if (!look.color) return;
  auto* color = RSe::New<PMxPartDrawAttr>(&node);
  color->SetPartMaterial(StyleOf(*look.color));
  color->SetPriority(look.colorPriority);
  node.AttachAttribute(color);
}

void ShownLooks::Show(Looks looks, KWxCachedGraphicsSceneBuilder& scene) {
  const auto show = [&](const UFRxPassiveOccPath& path, const OccurrenceLook& look) {
    auto* instance = RSe::Cast<AMxCachedGraphicsInstanceNode>(scene.Find(path).GetTarget());
    // What is not an instance is taken for a work feature, and a path that leads to neither is
    // passed over.
    if (!instance) return ShowPlace(path, look, scene);
    SetNodeUserVisibility(instance, !look.isHidden);
    SwitchOffBelow(*instance, look.switchedOff);
    ShowColor(*instance, look);
    if (look.place) instance->SetPosition(*look.place);  // of several overrides the library takes the innermost
  };
  // Must run before m_looks is replaced. An empty look makes the node visible again and clears its
  // switches and colour, but leaves an instance's position as it is.
  for (const auto& [path, former] : m_looks)
    if (!looks.contains(path)) show(path, {});
  m_looks = std::move(looks);
  for (const auto& [path, look] : m_looks) show(path, look);
}
