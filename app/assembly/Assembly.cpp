/*
 * Edits an assembly, which exists twice: as members in the model and as the scene nodes that show
 * them. Placing, repeating, recounting and deleting change both sides together and then announce
 * the change; the node of a member is looked up in the scene tag map. Observers may delete members
 * or end the assembly while they are told, so ids are read beforehand and references are tested
 * afterwards. The last part collects, restores and renews the bounding boxes of components.
 */
#include "app/assembly/Assembly.h"

#include "app/assembly/Workspace.h"
#include "app/model/Announce.h"
#include "cachedgraphics/update/KwTgPathUtil.h"
#include "framework/core/Children.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/scene/nodes/TGxSceneTagMap.h"
#include "modelnodes/assembly/AMxDOFNode.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"

#include <algorithm>

template <class Node>
static Node* NodeShowing(const RSeIDed* model) {
  // Callers pass on whatever Find returned and take a null result to mean that there is no such
  // member or no node for it.
  return RSe::Cast<Node>(TGxSceneTagMap::Get().GetScene(model, typeid(Node)).GetTarget());
}

InstanceIds OccurrenceAlong(const TGxScenePath& path) {
  RDxPassiveOccPath ids;
  KwTgPathUtil::PathToPath(path, ids, true);
  return ids.InstanceIds();
}

Assembly Assembly::In(Document& document) {
  // Model and root node are made together, and only for a document without a root. A root of
  // another class makes the dynamic_cast throw.
  if (!document.SceneRoot().HasTarget()) {
    auto* model = RSe::New<AssemblyModel>(document.Model());
    document.SceneDoc().SetComponent(model);
    document.Graphics()->AddRoot(RSe::New<AMxAssmNode>(document.Graphics(), model));
  }
  return Assembly(dynamic_cast<AMxAssmNode&>(*document.SceneRoot().GetTarget()));
}

bool Assembly::HasModel(const AMxAssmNode& node) { return RSe::Cast<AssemblyModel>(node.Logical().GetTarget()); }

// The model is null when the node shows something other than an AssemblyModel; HasModel tells that
// beforehand.
Assembly::Assembly(AMxAssmNode& node) : m_node(&node), m_model(RSe::Cast<AssemblyModel>(node.Logical().GetTarget())) {}

// --- Placing ---------------------------------------------------------------------------------------------------------

static void ShowComponent(AMxComponentInstanceNode& node, const InstanceModel& instance) {
  // A suppressed instance refers to no node at all. The notification made here by hand tells the
  // node that its representation is another one, and the glyph of its freedoms, if any, is rebuilt
  // to suit.
  node.SetInstancedNode(instance.IsSuppressed() ? RSeRef<TGxSceneNode>() : instance.File()->Node());
  UFRxNotificationField showsAnother(EUFRxFieldID::Representation);
  node.RespondToChange(&showsAnother, nullptr);
  if (node.GetDOFNode().HasTarget()) node.GetDOFNode()->Invalidate(false, TGxSceneNode::Rebuild);
}

void Assembly::LookAgainFor(ComponentFile& file) {
  // Nothing is done unless the file had a failure to forget; then each instance of this file is
  // connected anew, since one retry serves them all.
  if (!file.ForgetFailure()) return;
  for (const InstanceModel* instance : Model().Instances())
    if (AMxComponentInstanceNode* node = instance->File() == &file ? NodeOf(instance->Id()) : nullptr)
      ShowComponent(*node, *instance);
}

ComponentFile* Assembly::FileToPlace(const WString& document) {
  Workspace* workspace = Workspace::Of(Model());
  // Everything that adds instances comes through here first, so a document that the workspace does
  // not let into this assembly is refused before any member is made.
  if (!workspace || !workspace->MayPlace(document, Model())) return nullptr;
  ComponentFile* file = Model().FileNamed(document).GetTarget();
  // An earlier failure is forgotten before the load, so that a file which has become available
  // gets another chance.
  LookAgainFor(*file);
  if (workspace->Find(document)) file->Node().LoadTarget();
  return file;
}

std::uint32_t Assembly::Place(const WString& document, const OlGeMatrix3d& place) {
  ComponentFile* file = FileToPlace(document);
  if (!file) return 0;
  // Only the id is kept, since the instance may be gone once the change has been announced. Ids
  // returned to callers use 0 for a refusal.
  const std::uint32_t id = AddInstance(file, place, nullptr).Id();
  AnnounceChange(m_model);
  return id;
}

// The instance's node owns the glyph but does not show it.
std::uint32_t Assembly::PlaceLoose(const WString& document, const OlGeMatrix3d& place) {
  ComponentFile* file = FileToPlace(document);
  if (!file) return 0;
  InstanceModel& instance = Model().Add<InstanceModel>(file, place);
  // Made first because the instance node takes it in its constructor; adding it to the assembly as
  // a child of its own is what shows it.
  auto* freedoms = RSe::New<AMxDOFNode>(m_node, &instance);
  Node().AddChild(RSe::New<AMxComponentInstanceNode>(m_node, &instance, freedoms, place));
  Node().AddChild(freedoms);
  const std::uint32_t id = instance.Id();
  AnnounceChange(m_model);  // observers may delete it
  return id;
}

std::uint32_t Assembly::Repeat(const WString& document, const OlGeMatrix3d& first,
                               const std::vector<Repetition>& repetitions) {
  const auto isPossible = [](const Repetition& repetition) { return repetition.count <= Repetition::c_most; };
  // All counts are checked before the file is looked up, so a refusal leaves nothing half built. A
  // count of c_most is still allowed.
  if (repetitions.empty() || !std::ranges::all_of(repetitions, isPossible)) return 0;
  ComponentFile* file = FileToPlace(document);
  if (!file) return 0;
  // The first repetition is the outermost: counts of 3 and 2 give three elements, each with a
  // pattern of two, so six instances.
  const std::uint32_t id = AddPattern(file, {}, first, repetitions, nullptr).Id();
  AnnounceChange(m_model);
  return id;
}

InstanceModel& Assembly::AddInstance(RSeRef<ComponentFile> file, const OlGeMatrix3d& place,
                                     AMxComponentPatternElementNode* element) {
  InstanceModel& instance = Model().Add<InstanceModel>(file, place);
  // Within a pattern the node hangs under its element, otherwise directly under the assembly.
  if (element) element->AddChild(RSe::New<AMxComponentPatternInstanceNode>(m_node, &instance, nullptr, place, element));
  else Node().AddChild(RSe::New<AMxComponentInstanceNode>(m_node, &instance, nullptr, place));
  return instance;
}

PatternModel& Assembly::AddPattern(RSeRef<ComponentFile> file, const OlGeMatrix3d& frame, const OlGeMatrix3d& seed,
                                   const std::vector<Repetition>& repetitions,
                                   AMxComponentPatternElementNode* element) {
  PatternModel& pattern = Model().Add<PatternModel>(file, frame, seed, repetitions);
  // The node must exist before the elements are added, because AddElement looks it up by the
  // pattern. It joins its parent only when it is filled.
  auto* node = RSe::New<AMxComponentPatternNode>(m_node, &pattern);
  node->SetParentNode(element);
  while (pattern.Elements().size() < repetitions.front().count) AddElement(pattern);
  if (element) element->AddChild(node);
  else Node().AddChild(node);
  return pattern;
}

void Assembly::AddElement(PatternModel& pattern) {
  // The index is the number of elements so far, so this must come before the push_back: the third
  // element gets FrameOf(2).
  const OlGeMatrix3d frame = pattern.FrameOf(static_cast<std::uint32_t>(pattern.Elements().size()));
  // Each level uses up the first repetition and hands on the rest, which ends the recursion with
  // AddPattern. With none left the element holds an instance at frame times seed; otherwise it
  // holds a pattern that starts from this frame with the same seed.
  const std::vector<Repetition> inner(pattern.Repetitions().begin() + 1, pattern.Repetitions().end());
  ElementModel& element = Model().Add<ElementModel>();
  pattern.Elements().push_back(&element);

  auto* patternNode = NodeShowing<AMxComponentPatternNode>(&pattern);
  auto* node = RSe::New<AMxComponentPatternElementNode>(m_node, patternNode, &element);
  if (inner.empty()) element.SetMember(&AddInstance(pattern.File(), frame * pattern.Seed(), node));
  else element.SetMember(&AddPattern(pattern.File(), frame, pattern.Seed(), inner, node));
  patternNode->AddChild(node);
}

// --- Changing --------------------------------------------------------------------------------------------------------

bool Assembly::SetCount(std::uint32_t id, std::uint32_t count) {
  auto* pattern = RSe::Cast<PatternModel>(Model().Find(id));
  // The node is tested first and also covers an id that is unknown or no pattern, so that the
  // repetitions are read only from a pattern that exists. Too high a count is refused, not cut
  // down.
  if (!NodeShowing<AMxComponentPatternNode>(pattern) || pattern->Repetitions().empty() || count > Repetition::c_most)
    return false;
  std::vector<RSeRef<ElementModel>>& elements = pattern->Elements();
  // Only growing needs a file that may still be placed; a pattern can shrink without one.
  if (count > elements.size() && !(pattern->File().HasTarget() && FileToPlace(pattern->File()->Name()))) return false;
  while (elements.size() < count) AddElement(*pattern);
  const RSeRef<AssemblyModel> assembly(m_model);  // observers may end it
  // Elements go from the end, so those that stay keep their index and frame. The vector belongs to
  // the pattern, hence alive is tested before its size is read in each round.
  for (const RSeRef<PatternModel> alive(pattern); alive.HasTarget() && elements.size() > count;) {
    const RSeRef<ElementModel> last = elements.back();
    // Taken out before it is deleted, so that observers find a pattern without the dying element.
    elements.pop_back();
    DeleteMember(last);
  }
  if (assembly.HasTarget()) ForgetOccurrencesOfDeleted();
  AnnounceChange(assembly);
  return true;
}

static void CollectInstances(RDxNode* member, InstanceIds& ids) {
  // The id of a single instance yields just that one, and nested patterns are followed down to
  // their instances. A null member adds nothing.
  if (const auto* instance = RSe::Cast<InstanceModel>(member)) ids.push_back(instance->Id());
  if (auto* pattern = RSe::Cast<PatternModel>(member))
    for (const RSeRef<ElementModel>& element : pattern->Elements())
      if (element.HasTarget()) CollectInstances(element->Member(), ids);
}

InstanceIds Assembly::InstancesOf(std::uint32_t pattern) const {
  InstanceIds ids;
  CollectInstances(Model().Find(pattern), ids);
  return ids;
}

AMxComponentInstanceNode* Assembly::NodeOf(std::uint32_t instance) const {
  return NodeShowing<AMxComponentInstanceNode>(Model().Find(instance));
}

bool Assembly::Move(std::uint32_t id, const OlGeMatrix3d& place) {
  // The id of a pattern or of an element is not accepted, only that of an instance.
  auto* instance = RSe::Cast<InstanceModel>(Model().Find(id));
  if (instance) Model().Move(*instance, place);
  return instance;
}

bool Assembly::SetSuppressed(std::uint32_t id, bool suppressed) {
  auto* instance = RSe::Cast<InstanceModel>(Model().Find(id));
  AMxComponentInstanceNode* node = NodeOf(id);
  // The file is needed even for suppressing, as ShowComponent may ask it for its node.
  if (!instance || !node || !instance->File()) return false;
  if (!suppressed) LookAgainFor(*instance->File());
  // Set before the node is updated, because ShowComponent reads it from the instance.
  instance->SetSuppressed(suppressed);
  ShowComponent(*node, *instance);
  Model().Announce({AssemblyChange::Structure});
  AnnounceChange(m_model);
  return true;
}

bool Assembly::Delete(std::uint32_t id) {
  RDxNode* member = Model().Find(id);
  // An element cannot be deleted by its id, as its pattern would still list it; SetCount is the
  // way to remove one.
  if (!RSe::Cast<InstanceModel>(member) && !RSe::Cast<PatternModel>(member)) return false;
  const RSeRef<AssemblyModel> assembly(m_model);  // observers may end it
  DeleteMember(member);
  if (assembly.HasTarget()) ForgetOccurrencesOfDeleted();
  AnnounceChange(assembly);
  return true;
}

static TGxSceneNode* NodeOfMember(const RDxNode* member) {
  if (RSe::Cast<PatternModel>(member)) return NodeShowing<AMxComponentPatternNode>(member);
  if (RSe::Cast<ElementModel>(member)) return NodeShowing<AMxComponentPatternElementNode>(member);
  return NodeShowing<AMxComponentInstanceNode>(member);
}

// The node goes first: whoever hears that a member goes may draw the assembly, save or close it, or delete more.
void Assembly::DeleteMember(RSeRef<RDxNode> member) {
  if (!member.HasTarget()) return;
  const RSeRef<AssemblyModel> assembly(m_model);
  // Members go from the inside out. The loop runs over a copy, since observers of one deletion may
  // change or delete the pattern, and elements that are gone by then are skipped by the test at
  // the top.
  if (auto* pattern = RSe::Cast<PatternModel>(member.GetTarget()))
    for (const RSeRef<ElementModel>& element : std::vector(pattern->Elements())) DeleteMember(element);
  else if (const auto* element = RSe::Cast<ElementModel>(member.GetTarget())) DeleteMember(element->Member());
  if (TGxSceneNode* node = NodeOfMember(member.GetTarget())) node->Destroy(true);
  // If an observer has deleted the member in the meantime, the reference gives null and delete
  // does nothing.
  delete member.GetTarget();
  if (assembly.HasTarget()) assembly->Announce({AssemblyChange::Structure});
}

// --- The whole -------------------------------------------------------------------------------------------------------

static void ForgetBox(AMxComponentInstanceNode& instance) {
  // A notification made by hand that the geometry may have changed makes the node give up the box
  // it holds.
  UFRxNotificationField mayHaveChanged(EUFRxFieldID::Geometry, true);
  instance.RespondToChange(&mayHaveChanged, nullptr);
}

// Nothing tells an instance when a part below it changes, so the boxes of all that is in memory are taken anew.
static void ExtendByInstances(const TGxGroupNode& group, BBox& bounds) {
  for (AMxComponentInstanceNode* instance : ChildrenOf<AMxComponentInstanceNode>(group)) {
    // An instance that is not in memory keeps the box it already has, so its file is not loaded
    // just to be measured.
    if (instance->InstancedNode().IsLoaded()) {
      ForgetBox(*instance);
      instance->UpdateBoundingBox();
    }
    // The box is in the component's own space and is carried into the assembly by the instance's
    // matrix. Empty ones are left out.
    if (const BBox& box = instance->CompBoundingBox(); box.Diagonal() > 0)
      bounds.Extend(box.TransformedBy(instance->Matrix(nullptr)));
  }
  // Instances in patterns lie deeper, under pattern and element nodes. No matrix is added on the
  // way, since the place of such an instance already contains its frame.
  for (const TGxGroupNode* inner : ChildrenOf<TGxGroupNode>(group)) ExtendByInstances(*inner, bounds);
}

BBox Assembly::KnownBounds() const {
  BBox bounds;
  // Though const, this renews the boxes kept by the nodes of loaded instances.
  ExtendByInstances(Node(), bounds);
  return bounds;
}

Assembly::Boxes Assembly::ComponentBoxes() const {
  Boxes boxes;
  // Gives each instance node with its present box, in a form that SetComponentBoxes takes back.
  // Instances without a node are left out.
  for (const InstanceModel* instance : Model().Instances())
    if (AMxComponentInstanceNode* node = NodeOf(instance->Id())) boxes.emplace_back(node, node->CompBoundingBox());
  return boxes;
}

void Assembly::SetComponentBoxes(const Boxes& boxes) {
  for (const auto& [instance, box] : boxes) {
    // A node may have gone since the boxes were taken.
    if (!instance.HasTarget()) continue;
    ForgetBox(*instance.GetTarget());
    // An empty box is not set, which leaves the instance with its box forgotten, to be found anew.
    if (!box.IsEmpty()) instance->SetCompBoundingBox(box);
  }
}

void Assembly::PrepareForSaving() {
  // Called for its effect on the nodes, not for its result: the boxes of loaded components are
  // renewed before they are saved.
  KnownBounds();
  std::vector<RSeRef<PMxBodyNode>> bodies;
  Node().GetBodyNodes(bodies);
  Node().GetWeldBodyNodes(bodies);
  Node().GetSimulationBodyNodes(bodies);
  // Ordinary, weld and simulation bodies are gathered first and then faceted again in one pass.
  for (const RSeRef<PMxBodyNode>& body : bodies) body->ReFacetBeforeSaving();
}
