/*
 * Builds small assemblies by hand and lays a cached scene over them, so that a test can compare
 * what the live nodes and the cached ones say. A model pairs a document with its light-weight
 * record, and placing an instance enters it in both under one id. The cached tree is built from
 * the record of the top assembly, and a refresh brings it up to date after an edit. Metadata can
 * be collected from either side into the same kind of map, and the cached tree can also be written
 * as a line of text.
 */
#pragma once

#include "app/model/Places.h"
#include "cachedgraphics/scene/AMxCachedGraphicsInstanceNode.h"
#include "cachedgraphics/scene/AMxCachedGraphicsRootComponentNode.h"
#include "cachedgraphics/update/AMxCachedGraphicsDataCollector.h"
#include "framework/attributes/NodeAttributes.h"
#include "host/cachedgraphics/UFRxDocument.h"
#include "host/cachedgraphics/UFRxOccurrence.h"
#include "host/framework/model/AmRxOverrides.h"
#include "host/framework/model/AssemblyObjects.h"
#include "modelnodes/assembly/AMxAssmNode.h"
#include "modelnodes/assembly/AMxNodeOverrideAttribute.h"
#include "modelnodes/assembly/AMxPositionOverrideAttribute.h"
#include "modelnodes/assembly/ComponentPatternNodes.h"
#include "tests/support/PartFixture.h"

#include <gtest/gtest.h>

#include <deque>
#include <string>

// Live assemblies that are put together node by node, each with its light-weight record, and a cached scene over them.
namespace meta {

using Collector = AMxCachedGraphicsDataCollector;
using CachedInstance = AMxCachedGraphicsInstanceNode;
using PatternPath = std::vector<std::uint32_t>;
using Type = CGx::InstanceType;

inline UFRxPassiveOccPath Path(const char16_t* key) { return UFRxPassiveOccPath(WString(key)); }

// The translation along x. Instances here are placed by x alone, so this number tells where one
// is: At(30) gives 30.
inline double XOf(TGxSceneNode& node) { return node.Matrix(nullptr)(0, 3); }
inline double XOf(const CGx::Matrix& matrix) { return matrix.rows[0][3]; }

// One of the application's services for the time of a test.
class Offered {
 public:
  // Puts the service in the place of the one registered under the same id, which is looked up
  // before it is removed. The set gets a pointer to the service, so the service must outlive this
  // object. The members are initialised in the order of their declaration, and the former service
  // is found by the id before it.
  explicit Offered(IFxInterface& service)
      : m_guid(service.GetInterfaceGuid()), m_former(RSe::StaticInterfaceSet()->Find(m_guid)) {
    RSe::StaticInterfaceSet()->Remove(m_guid);
    RSe::StaticInterfaceSet()->Add(m_guid, &service);
  }
  // Puts the former service back, if there was one. When two of these offer the same id, the later
  // one must go first, or the wrong service remains.
  ~Offered() {
    RSe::StaticInterfaceSet()->Remove(m_guid);
    if (m_former) RSe::StaticInterfaceSet()->Add(m_guid, m_former);
  }

 private:
  UTxGUID m_guid;
  IFxInterface* m_former;
};

class Model {
 public:
  explicit Model(IFxDocument::EType type) : document(type) {
    record.Type(type);
    // Lets a test play a document that is not loaded: with isLoaded false the record finds no
    // scene, until a caller passes MayLoad, which turns the flag on for good. The finder keeps a
    // pointer to this model, so the model must stay where it is.
    record.SetSceneDocFinder([this](std::int32_t option) {
      if (option == UFRxDocument::MayLoad) isLoaded = true;
      return isLoaded ? &document.SceneDoc() : nullptr;
    });
  }

  UFRxDocument record;
  Document document;
  // Left empty here. The derived models set it in their constructors, and instances that are
  // placed from a model show this node.
  RSeRef<TGxGroupNode> node;
  bool isLoaded = true;
};

class PartModel : public Model {
 public:
  PartModel() : Model(IFxDocument::Part) { node = &part.Node(); }

  Part part{document};
  // Declared after the part, which must exist before the box can be added to it.
  PMxBodyNode& body = part.Add(mix::make_box(document.Partition(), {1, 1, 1}, OlGeMatrix3d()));
};

class AssemblyModel : public Model {
 public:
  AssemblyModel() : Model(IFxDocument::Assembly) {
    node = New<AMxAssmNode>(RSe::New<RDxAssembly>(document.Model()));
    document.SceneDoc().SetSceneRoot(node);
    // Asks with contains first, because the index operator would enter an empty reference for an
    // unknown id. Such an id gets null.
    document.SceneDoc().SetInstanceFinder(
        [this](std::uint32_t id) { return m_placed.contains(id) ? m_placed[id]->ComponentInstance() : nullptr; });
  }

  template <class T, class... A>
  T* New(A&&... arguments) {
    return RSe::New<T>(document.Graphics(), std::forward<A>(arguments)...);
  }

  // An instance that has the id already is moved there; groups that it leaves empty go.
  AMxComponentInstanceNode& Place(std::uint32_t id, Model& placed, double x, const PatternPath& pattern = {}) {
    // Takes away the node but not the entry in the record, which Remove drops as well.
    RemoveNode(id);
    auto* model = RSe::New<RDxComponentInstance>(document.Model(), At(x));
    AMxComponentInstanceNode* instance = pattern.empty()
                                             ? New<AMxComponentInstanceNode>(model, nullptr, At(x))
                                             : New<AMxComponentPatternInstanceNode>(model, nullptr, At(x), nullptr);
    return Adopt(*instance, id, placed, pattern);
  }
  // Ties a node that the test has made itself to the record and the tree. Unlike Place, it leaves
  // a node that already has the id in the tree, so the id should be free.
  AMxComponentInstanceNode& Adopt(AMxComponentInstanceNode& instance, std::uint32_t id, Model& placed,
                                  const PatternPath& pattern = {}) {
    instance.SetId(id);
    instance.SetUFRxInstance(&record.Component()->AddInstance(id, placed.record.Rep()));
    instance.SetInstancedNode(placed.node);
    GroupAt(pattern).AddChild(&instance);
    m_placed[id] = &instance;
    return instance;
  }
  void Remove(std::uint32_t id) {
    RemoveNode(id);
    record.Component()->RemoveInstance(id);
  }
  AMxComponentInstanceNode& operator[](std::uint32_t id) { return *m_placed.at(id).GetTarget(); }

  // Found or made. Elements with the id 0 are always made.
  TGxGroupNode& GroupAt(const PatternPath& path) {
    // A path alternates between pattern ids and element ids, so an odd length means a pattern and
    // an even one an element. For {7, 1} this makes element 1, then calls itself with {7} for the
    // pattern and with {} for the assembly's own node, where it ends.
    if (path.empty()) return *node.GetTarget();
    // The reference outlives the recursive call below, as a std::map keeps its entries in place
    // when others are added.
    RSeRef<TGxGroupNode>& group = m_groups[path];
    const bool isPattern = path.size() % 2;
    // A group that was destroyed along with its last instance has no target any more and is made
    // anew.
    if (group.HasTarget() && (isPattern || path.back())) return *group.GetTarget();
    if (isPattern) {
      group = New<AMxComponentPatternNode>(nullptr);
      group->SetNodeId(path.back());
    } else {
      auto* element = New<AMxComponentPatternElementNode>(nullptr, nullptr);
      element->SetId(path.back());
      group = element;
    }
    GroupAt({path.begin(), path.end() - 1}).AddChild(group);
    return *group.GetTarget();
  }

  SmartPtr<AMxNodeOverrideAttribute> OverrideBody(const char16_t* key, std::uint32_t bodyId, PMxBodyNode& shown) {
    auto* occurrence = RSe::New<AmRxOccurrenceOverride>(document.Model(), RDxPassiveOccPath(Path(key)));
    occurrence->SetOriginalNodeId(shown.GetNodeId(), bodyId);
    const auto attribute = PushAttr<AMxNodeOverrideAttribute>(*node.GetTarget(), &shown, occurrence, Root(), false);
    attribute->SetUFRxOccurrence(Occurrence(key, nullptr));
    return attribute;
  }

  // Of the node with that id in the sub-assembly that is placed under the key.
  SmartPtr<AMxPositionOverrideAttribute> OverridePosition(const char16_t* key, AssemblyModel& placed,
                                                          std::uint32_t nodeId, double x, const UTxGUID& state = {}) {
    auto* occurrence = RSe::New<AmRxOccurrenceOverride>(document.Model(), RDxPassiveOccPath(Path(key)));
    auto* position = RSe::New<AmRxPositionOverride>(document.Model(), nodeId, At(x), state, 0);
    const auto attribute = PushAttr<AMxPositionOverrideAttribute>(*node.GetTarget(), Root(), occurrence, position);
    attribute->SetUFRxOccurrence(Occurrence(key, placed.record.Rep()));
    attribute->PersistentPath().SetLocal(false);
    return attribute;
  }

  CGx::CacheMetaDataMap Collect(Collector::ECollectMethod method = Collector::All) {
    Collector collector(method);
    collector.TraverseSceneRoot(node);
    return collector.GetPktMap();
  }

 private:
  RSeRef<AMxAssmNode> Root() const { return RSeRef<AMxAssmNode>(node); }

  UFRxOccurrence* Occurrence(const char16_t* key, UFRxRep* rep) {
    // A deque does not move its elements when it grows at the end, so the pointers given to the
    // attributes stay valid as long as this model lives.
    UFRxOccurrence& occurrence = m_occurrences.emplace_back();
    occurrence.PassiveOccPath(Path(key));
    occurrence.Rep(rep);
    return &occurrence;
  }

  void RemoveNode(std::uint32_t id) {
    const auto placed = m_placed.extract(id);
    // Climbs from the instance to its parents while they are left empty, and stops at the
    // assembly's own node. With 3 in {7, 1} and 4 in {7, 2}, removing 3 takes element 1 with it,
    // but pattern 7 stays for element 2. The parent is read before the node is destroyed. An
    // unknown id does nothing.
    for (RSeRef<TGxSceneNode> gone = placed ? placed.mapped() : nullptr; gone.HasTarget() && gone != node;) {
      const RSeRef<TGxGroupNode> parent = gone->GetParent();
      gone->Destroy(false);
      gone = parent->GetChildren().empty() ? parent : nullptr;
    }
  }

  std::map<std::uint32_t, RSeRef<AMxComponentInstanceNode>> m_placed;
  std::map<PatternPath, RSeRef<TGxGroupNode>> m_groups;
  std::deque<UFRxOccurrence> m_occurrences;
};

// The tree of an assembly's instances, before any metadata.
class CachedTree {
 public:
  // The three members are initialised in the order of their declaration, which matters here: the
  // instance needs the root, and the builder needs both. The root and the instance learn of each
  // other's helpers afterwards, in the body.
  explicit CachedTree(AssemblyModel& top, std::uint32_t updateContext = 6)
      : root(*RSe::New<AMxCachedGraphicsRootComponentNode>(RSe::TransientSegment(), 0, top.record.Rep())),
        rootInstance(*RSe::New<CachedInstance>(RSe::TransientSegment(), nullptr, nullptr, &root)),
        builder(*root.MakeSceneBuilder(top.record.Rep(), &rootInstance, nullptr, nullptr,
                                       static_cast<KWxCachedGraphicsSceneBuilder::EUpdateContext>(updateContext))) {
    root.SetInstanceObserver(&rootInstance);
    rootInstance.SetBuilder(&builder);
  }
  // The members are plain references and own nothing, so the tree has to be destroyed by hand.
  ~CachedTree() { rootInstance.Destroy(true); }

  template <class T = CachedInstance>
  T* At(const char16_t* key) {
    return RSe::Cast<T>(builder.Find(WString(key)).GetTarget());
  }

  void Refresh(const char16_t* edited = nullptr) {
    // The mark must be set before the refresh that is to see it. The key has to name an instance
    // in the tree, as the result is used unchecked.
    if (edited) At(edited)->SetEdited(true);
    root.RefreshCachedScene();
  }

  CGx::CacheMetaDataMap Collect() {
    Collector collector(Collector::All, true);
    collector.TraverseSceneRoot(&root);
    return collector.GetPktMap();
  }

  // "1 p7(e1(*2) e2())": instance 1, and pattern 7 with a pattern instance in its first element. A weld instance has a
  // "w", a suppressed one a "-"; the children of an assembly follow in brackets.
  std::string Outline() { return OutlineOfChildren(root); }

  AMxCachedGraphicsRootComponentNode& root;
  CachedInstance& rootInstance;
  KWxCachedGraphicsSceneBuilder& builder;

 private:
  static std::string OutlineOfChildren(const TGxGroupNode& group) {
    std::string text;
    // Children that are neither pattern, element nor instance give an empty text and are left out
    // without a stray space.
    for (TGxSceneNode* child : ChildrenOf<TGxSceneNode>(group))
      if (const std::string own = OutlineOf(*child); !own.empty()) text += (text.empty() ? "" : " ") + own;
    return text;
  }
  static std::string OutlineOf(TGxSceneNode& node) {
    if (auto* pattern = RSe::Cast<AMxCachedGraphicsPatternNode>(&node))
      return "p" + std::to_string(pattern->GetNodeId()) + "(" + OutlineOfChildren(*pattern) + ")";
    if (auto* element = RSe::Cast<AMxCachedGraphicsPatternElementNode>(&node))
      return "e" + std::to_string(element->GetId()) + "(" + OutlineOfChildren(*element) + ")";
    auto* instance = RSe::Cast<CachedInstance>(&node);
    if (!instance) return "";
    // The marks come in a fixed order before the id, so a suppressed pattern instance 4 reads
    // "*-4".
    std::string text = RSe::Cast<AMxCachedGraphicsPatternInstanceNode>(instance) ? "*" : "";
    if (RSe::Cast<KWxCachedGraphicsWeldBeadInstanceNode>(instance)) text += "w";
    if (instance->IsSuppressed()) text += "-";
    text += std::to_string(instance->GetId());
    if (instance->InstancedAssembly()) text += "[" + OutlineOfChildren(*instance->InstancedAssembly()) + "]";
    return text;
  }
};

// The application's hooks know nothing of nodes that are made by hand.
struct PlainHooks {
  struct Instances : AMxComponentInstanceNode::Extra {
    // Keeps node ids apart from instance ids, so that a mix-up shows: instance 5 has the node id
    // 105.
    std::uint32_t GetNodeId(const AMxComponentInstanceNode* node) const override { return 100 + node->GetId(); }
  } instances;
  AMxAssmNode::Extra assemblies;
  AMxComponentPatternNode::Extra patterns;
  AMxComponentPatternElementNode::Extra elements;
};

// The top assembly has a bolt (1), a sub-assembly of two bolts (2) and a pattern of two (3 and 4).
class MetaTest : public testing::Test {
 protected:
  // In the notation of Outline the top assembly is "1 2[5 6] p7(e1(*3) e2(*4))". The x of an
  // instance is ten times its id, so a position tells which one it belongs to.
  MetaTest() {
    sub.Place(5, bolt, 50);
    sub.Place(6, bolt, 60);
    top.Place(1, bolt, 10);
    top.Place(2, sub, 20);
    top.Place(3, bolt, 30, {7, 1});
    top.Place(4, bolt, 40, {7, 2});
  }

  // Declared first, so that the hooks exist before the models make their nodes and are still there
  // when the models go. For the same reason the top assembly comes last, after what it instances.
  PlainHooks hooks;
  PartModel bolt;
  AssemblyModel sub, top;
};

}  // namespace meta
