// Whatever has happened to a scene, a walk that has followed it shows what one shows that is made afresh.

#include "NewUnstored.h"
#include "host/graphics/targets/GRxStateTarget.h"
#include "host/runtime/RSeDatabase.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/lists/TGxPickRegion.h"
#include "host/scene/nodes/TGxCapperContext.h"
#include "host/scene/nodes/TGxGroupNode.h"
#include "host/scene/nodes/TGxInstanceNode.h"
#include "host/scene/nodes/TGxRealizationContext.h"
#include "host/scene/nodes/TGxSceneAttributes.h"
#include "host/scene/nodes/TGxSelectionContextBase.h"
#include "host/scene/nodes/TGxVisitor.h"
#include "host/scene/view/TGxGraphicsContext.h"
#include "host/scene/walk/TGxSceneWalk.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

namespace {

using Realization = TGxRealizationContext;

// A square whose picture tells all that it was drawn from: its size, the colour in force, its level and its cut. It
// works that out in Render, so whatever a walk keeps for too long shows.
class Plate : public TGxSceneNode {
 public:
  explicit Plate(bool hasLevels) : m_hasLevels(hasLevels) {}

  float size = 1;

  ENodeType NodeType() const override { return Body; }
  // The box follows the transform in force, so the same plate has another box in each occurrence.
  BBox BoundingBox(TGxSceneContext* context) override {
    return BBox({0, 0, 0}, {size, size, 0}).TransformedBy(context->NetXform());
  }

  void Render(TGxRenderContext* context) override {
    const TGxCut cut = CutOf(*context);
    const TGxCut::ESort sort = cut.Sort(BoundingBox(context));
    if (sort == TGxCut::Gone) return;
    GRxDrawTarget& target = *context->GraphicsContext()->GetDrawTarget();
    const GRxPushedState state(&target);
    const auto* look = static_cast<TGxVisualStyleAttr*>(context->AttributeInForce(typeid(TGxVisualStyleAttr)));
    // The colour channels carry data: red the style id or 0 for none, green the level, blue the
    // size. Picture::Emit writes them into its rows, so a stale value makes two rows differ.
    target.SetColor(
        {look ? static_cast<float>(look->GetStyleId()) : 0, static_cast<float>(LevelFor(*context)), size, 1});
    target.SetModelingMatrix(context->NetXform());
    // Planes are added only where they pass through the box; a plate wholly on the kept side draws
    // without them.
    if (sort == TGxCut::Cut) target.AddSlicingPlanes(cut.Planes(), cut.mode == TGxCut::ByBoth);
    target.DrawTriFan(std::array<GRxPoint3f, 4>{{{0, 0, 0}, {size, 0, 0}, {size, size, 0}, {0, size, 0}}});
  }

  void RealizeNode(Realization* context) override {
    context->CapperContext()->AddState(TGxCapperContext::CapsDone);
    if (m_hasLevels) {
      context->IsLODNode(true);
      context->SetActiveLOD(LevelFor(*context->GetRenderContext()));
      context->IsActiveLODComplete(true);
      context->SuitsOtherPlaces(true);
      // Only a level that is not in the map yet turns the action into Realize; a known one keeps
      // the action it came with.
      const bool isKnown = context->GetCompactLODMap().contains(context->GetActiveLOD());
      if (context->GetRealizeAction() == Realization::EnsureAndPopulate && !isKnown)
        context->SetRealizeAction(Realization::Realize);
    }
    TGxSceneNode::RealizeNode(context);
  }

  void Select(TGxSelectionContextBase* context) override {
    const TGxPickRegion region = *TGxPickRegion::Of(*context, context->NetXform());
    TGxPickRegion::Hit hit;
    // The two triangles share the diagonal of the square. The second is tried only if the first is
    // missed, and hit holds the outcome of either.
    region.HitTriangle({}, {size, 0, 0}, {size, size, 0}, hit) ||
        region.HitTriangle({}, {size, size, 0}, {0, size, 0}, hit);
    if (!hit) return;
    const OlGePoint3d point = context->NetXform() * hit.point;
    // The cut is in world coordinates, so the point has to be taken there first. This runs inside
    // each pick and demands that the region has already left out what the cut takes away.
    EXPECT_FALSE(CutOf(*context).Takes(point));
    context->TakeHit(new TGxSelection({}, point));
  }

 private:
  static TGxCut CutOf(TGxSceneContext& context) {
    return context.SliceAttribute() ? context.SliceAttribute()->CutInWorld(&context) : TGxCut();
  }

  // Without levels it follows the camera in another way.
  std::int32_t LevelFor(TGxSceneContext& context) {
    const TGxGraphicsContext& view = *context.GraphicsContext();
    const GRxCamera& camera = view.GetCamera();
    // Truncated to a whole number, so the level changes only when the camera passes a whole x:
    // 12.2 and 12.7 both give 12.
    if (!m_hasLevels) return static_cast<std::int32_t>(camera.GetPosition().x);
    const double depth = -(camera.GetViewingMatrix() * BoundingBox(&context).Center()).z;
    // In perspective the tolerance grows with the depth of the box centre. A tolerance of 0.25
    // gives level 6 at the camera's distance, where the factor is 1, and level 3 at twice that
    // distance.
    const double factor = camera.GetProjectionType() == GRxCamera::Perspective ? depth / camera.GetDistance() : 1;
    return static_cast<std::int32_t>(-3 * std::log2(view.GetModelTolerance() * factor));
  }

  bool m_hasLevels;
};

using Numbers = std::vector<long>;
void Append(Numbers& numbers, std::initializer_list<double> values) {
  // Values are kept in thousandths. The added 0.123 moves ties away from the rounding edge, so
  // that small floating-point differences do not matter there: 0.0005 and 0.00049999 both give 1.
  for (const double value : values) numbers.push_back(std::lround(value * 1000 + 0.123));
}

// Keeps each thing that reaches it as a row of numbers.
class Picture : public GRxStateTarget {
 public:
  std::vector<Numbers> rows;

 private:
  void Emit(const GRxPrimitive& primitive, const View& view, const OlGeMatrix3d* movement) override {
    // A movement, where there is one, is applied after the primitive's own matrix; without one the
    // matrix stands alone.
    const OlGeMatrix3d place = (movement ? *movement : OlGeMatrix3d()) * primitive.state->modelingMatrix;
    const GRxColor& color = primitive.state->color;
    Append(rows.emplace_back(),
           {color.red, color.green, color.blue, place(0, 0), place(0, 3), place(1, 3), place(2, 3)});
    // The planes lengthen the row, so a plate that is cut in one picture and whole in another
    // cannot compare equal.
    for (const GRxDrawView::Slice& slice : view->slices)
      for (const OlGePlane& plane : slice.planes)
        Append(rows.back(), {plane.origin().x, plane.origin().y, 1.0 * slice.all});
  }
};

// A walk with all it needs to draw and to pick. The context points to the picture and the walk to
// the context, so the members must stay in this order and a Viewer must not be copied or moved.
struct Viewer {
  Picture picture;
  TGxGraphicsContext context{&picture};
  TGxSceneWalk walk;

  Viewer(TGxGroupNode* root, const GRxWorldCamera& camera) : walk(root, &context) { context.GetCamera() = camera; }

  std::vector<Numbers> Frame() {
    walk.Frame();
    // Taking the rows out leaves the picture empty, so the next frame or visit starts from
    // nothing.
    return std::exchange(picture.rows, {});
  }

  // The plain road: every node renders.
  std::vector<Numbers> Visit(TGxGroupNode* root) {
    TGxRenderContext render(&context);
    TGxRenderVisitor visitor(&render, &picture);
    root->Accept(&visitor);
    return std::exchange(picture.rows, {});
  }

  Numbers Bounds() {
    const BBox box = walk.Bounds();
    Numbers numbers;
    // An empty box gives no numbers, so two empty boxes compare equal whatever their corners hold.
    if (!box.IsEmpty()) Append(numbers, {box.min.x, box.min.y, box.min.z, box.max.x, box.max.y, box.max.z});
    return numbers;
  }

  // Along a ray from above, and in the square around it.
  std::vector<std::vector<std::uint64_t>> Pick(const OlGePoint3d& at) {
    TGxFrustumContext square;
    // Four planes, each 4 away from the point and facing it, bound a square of 8 by 8. Around (1,
    // 2) it reaches from -3 to 5 in x and from -2 to 6 in y.
    for (const OlGeVector3d& inwards : {OlGeVector3d(1, 0, 0), {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}})
      square.AddPlane(at - inwards * 4, inwards);
    TGxSelectionContextBase pick(&context);
    pick.PickPoint(at);
    walk.Select(&pick);
    pick.Frustum(&square);
    walk.Select(&pick);

    std::vector<std::vector<std::uint64_t>> paths;
    for (const TGxSelectionContextBase::Hit& hit : pick.Hits()) {
      paths.emplace_back();
      for (const RSeRef<TGxSceneNode>& node : hit.path) paths.back().push_back(node.Value());
    }
    // The order of the hits is not compared, only which paths were found and how often.
    std::ranges::sort(paths);
    return paths;
  }
};

// Tiers of groups: parts hold plates, and each assembly instances what lies in lower tiers.
class RandomScene {
 public:
  explicit RandomScene(std::uint32_t seed) : m_random(seed) {
    // Groups are made from the lowest tier up, because AddTo draws instances from the tiers below
    // and those must exist by then. The last group is the root and gets 12 children, the others 2.
    for (std::size_t i = 0; i < c_groups; ++i) {
      m_groups.push_back(RSe::New<TGxGroupNode>(m_segment));
      RSe::New<TGxInstanceNode>(m_segment, m_groups.back());  // elsewhere: none in the scene is the group's only one
      for (std::size_t k = 0; k < (i + 1 < c_groups ? 2 : 12); ++k) AddTo(i);
    }
  }

  TGxGroupNode* Root() const { return m_groups.back(); }
  double Between(double low, double high) { return std::uniform_real_distribution(low, high)(m_random); }
  std::size_t Below(std::size_t limit) { return m_random() % limit; }

  GRxWorldCamera AnyCamera(bool seesAll) {
    const OlGePoint3d target(Between(-8, 8), Between(-8, 8), 0);
    // The wide view has to hold the entire scene, as its picture is compared with that of a
    // visitor. At most four instances follow one another, each shifting by up to 5 in x and y, and
    // a plate measures up to 4, so a width of 200 leaves ample room.
    const double width = seesAll ? Between(200, 400) : Between(4, 40);
    GRxWorldCamera camera(width, width);
    camera.SetPositionTargetUpVector({Between(-99, 99), Between(-99, 99), 99}, target, OlGeVector3d::kZAxis);
    camera.SetDepthLimits(-1, -500);
    camera.SetProjectionType(Below(2) ? GRxCamera::Perspective : GRxCamera::Parallel);
    return camera;
  }

  // Picks a node and one of the 15 changes, both at random, and returns the name of the change for
  // the story. If the change does not suit the node, such as moving a plate, nothing happens but
  // the name is still returned.
  const char* Change() {
    const TGxScenePath path = AnyPath();
    TGxSceneNode* node = path.Empty() ? nullptr : path.Top().GetTarget();
    // Also true when there is no node, so that one test guards both deleting and rehanging. Groups
    // must stay, since m_groups holds plain pointers to them that AddTo and Cut go on using.
    const bool isPartOrAssembly = !node || std::ranges::count(m_groups, node);
    auto* instance = dynamic_cast<TGxInstanceNode*>(node);
    auto* plate = dynamic_cast<Plate*>(node);
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"add", [&] { AddTo(Below(c_groups)); }},
        {"add to the root", [&] { AddTo(c_groups - 1); }},
        {"delete", [&] { isPartOrAssembly ? void() : node->Destroy(true); }},
        {"take out or put last", [&] { isPartOrAssembly ? void() : Rehang(*node); }},
        {"move", [&] { instance ? Move(*instance) : void(); }},
        {"edit", [&] { plate ? Edit(*plate) : void(); }},
        {"hide or show a node", [&] { node ? Attach(*node, AnyVisibility(), {}) : void(); }},
        {"hide or show by path", [&] { AttachByPath(AnyVisibility(), path); }},
        {"colour a node", [&] { node ? Attach(*node, AnyColor(), {}) : void(); }},
        {"colour by path", [&] { AttachByPath(AnyColor(), path); }},
        {"change an attribute", [&] { ChangeAttribute(); }},
        {"detach an attribute", [&] { Detach(); }},
        {"detach an attribute", [&] { Detach(); }},
        {"cut", [&] { Cut(path); }},
        {"drag a plane", [&] { m_section ? m_section->SetPlane(0, AnyPlane()) : void(); }},
    };
    // Detaching stands in the list twice and so is drawn in 2 of 15 cases.
    const auto& [name, change] = changes[Below(std::size(changes))];
    change();
    return name;
  }

 private:
  // Tiers 0 to 2 are parts, 3 to 5 assemblies, and 6 is the root.
  static constexpr std::size_t c_parts = 3, c_groups = 7;

  // The node may be destroyed while its entry remains, so whoever uses an entry has to ask
  // HasTarget first.
  struct Attached {
    RSeRef<TGxSceneNode> node;
    SmartPtr<TGxOccSpecAttribute> attribute;
  };

  OlGeMatrix3d AnyPlace() {
    return OlGeMatrix3d::translation({Between(-5, 5), Between(-5, 5), Between(-1, 1)}) *
           OlGeMatrix3d::rotation(Between(0, 6), OlGeVector3d::kZAxis);
  }
  // The fixed 0.1 in z keeps the normal from being zero when both random parts come out near 0.
  OlGePlane AnyPlane() { return {{Between(-6, 6), Between(-6, 6), 0}, {Between(-1, 1), Between(-1, 1), 0.1}}; }

  // Below the root; it may be empty.
  TGxScenePath AnyPath() {
    TGxScenePath path;
    // Takes at least one step if the root has children, then stops with a chance of 1 in 4 after
    // each. An instance is followed by the group it shows, so a path may read instance, group,
    // plate.
    for (TGxSceneNode* node = Root(); path.Empty() || Below(4);) {
      auto* group = dynamic_cast<TGxGroupNode*>(node);
      if (auto* instance = dynamic_cast<TGxInstanceNode*>(node)) node = instance->InstancedNode().GetTarget();
      else if (!group || group->GetChildren().empty()) break;
      else node = group->GetChildren()[Below(group->GetChildren().size())].GetTarget();
      path.Push(node);
    }
    return path;
  }

  SmartPtr<TGxOccSpecAttribute> WithPriority(TGxOccSpecAttribute* attribute) {
    // With only three priorities, attributes that compete for a node often have equal ones.
    attribute->SetPriority(static_cast<std::int32_t>(Below(3)));
    return attribute;
  }
  SmartPtr<TGxOccSpecAttribute> AnyVisibility() { return WithPriority(new TGxSceneVisibilityAttr(Below(2))); }
  // Each new style gets an id that was not used before, starting at 1, so the red of a plate tells
  // exactly which style is in force, and 0 remains for none.
  SmartPtr<TGxOccSpecAttribute> AnyColor() { return WithPriority(new TGxVisualStyleAttr(++m_colors)); }

  void AddTo(std::size_t tier) {
    // Parts take nothing but plates; higher tiers take one in 1 of 8 cases. Three of four plates
    // have levels.
    if (tier < c_parts || !Below(8)) return m_groups[tier]->AddChild(NewUnstored<Plate>(m_segment, Below(4) > 0));
    // Below(tier) is less than tier, so a group can never come to contain itself.
    m_groups[tier]->AddChild(RSe::New<TGxInstanceNode>(m_segment, AnyPlace(), m_groups[Below(tier)]));
  }

  void Rehang(TGxSceneNode& node) {
    // The parent is read first because it is needed again once the node has been taken out. In one
    // of three cases the node stays out.
    const RSeRef<TGxGroupNode> parent = node.GetParent();
    parent->RemoveChild(&node);
    if (Below(3)) parent->AddChild(&node);
  }

  void Move(TGxInstanceNode& instance) {
    // The matrix is set before the notice goes out, so whoever reacts to the notice finds the new
    // one.
    instance.SetMatrix(AnyPlace());
    instance.NotifyChanges(TGxSceneNode::Transform);
  }

  void Edit(Plate& plate) {
    plate.size = static_cast<float>(Between(0.5, 4));
    plate.Invalidate(false, TGxSceneNode::Rebuild);
  }

  void Attach(TGxSceneNode& node, const SmartPtr<TGxOccSpecAttribute>& attribute, const TGxScenePath& path) {
    attribute->SetPendingPath(path);
    node.AttachAttribute(attribute);
    m_attached.push_back({&node, attribute});
  }

  // On the root, or on an assembly on the way, where it holds in each occurrence of that.
  void AttachByPath(const SmartPtr<TGxOccSpecAttribute>& attribute, TGxScenePath path) {
    // The root holds plates and instances, so path[1] is the group that the first instance shows.
    // More than two nodes are needed for something to be left below that owner.
    TGxSceneNode* owner = path.Size() > 2 && Below(2) ? path[1].GetTarget() : Root();
    path.MakeRelativeTo(owner);
    if (!path.Empty()) Attach(*owner, attribute, path);
  }

  void ChangeAttribute() {
    if (m_attached.empty()) return;
    const auto& [node, attribute] = m_attached[Below(m_attached.size())];
    // The attribute is changed in place. Its node, if it still exists, is then given its own stack
    // again together with the path that the change concerns.
    if (auto* color = dynamic_cast<TGxVisualStyleAttr*>(attribute.get())) color->SetStyleId(++m_colors);
    if (auto* shown = dynamic_cast<TGxSceneVisibilityAttr*>(attribute.get())) shown->SetVisibility(!shown->IsVisible());
    if (node.HasTarget()) node->SetAttributeStack(node->GetAttributeStack(), attribute->GetOccurrencePath());
  }

  void Detach() {
    if (m_attached.empty()) return;
    // The chosen entry goes to the back, where it can be dropped without shifting the rest. It is
    // dropped even if its node is gone, as there is nothing left to detach from.
    std::swap(m_attached[Below(m_attached.size())], m_attached.back());
    if (const auto& [node, attribute] = m_attached.back(); node.HasTarget()) node->DetachAttribute(attribute);
    m_attached.pop_back();
  }

  void Cut(const TGxScenePath& path) {
    // There is one section at a time: if one is there, this change takes it off and makes no new
    // one.
    if (m_section) return Root()->DetachAttribute(std::exchange(m_section, nullptr));
    m_section = new TGxSceneSliceCapAttr;
    m_section->SetSlicingMode(static_cast<std::int32_t>(1 + Below(3)));
    m_section->SetPlane(0, AnyPlane());
    m_section->SetPlane(1, AnyPlane());
    m_section->SetReferenceNode(m_groups[Below(2) ? c_groups - 1 : Below(c_groups)]);
    // Half of the sections get an exception path, a quarter a reference path and a quarter
    // neither.
    if (Below(2)) m_section->SetExceptionPaths({path});
    else if (Below(2)) m_section->SetReferencePath(path);
    Root()->AttachAttribute(m_section);
  }

  std::mt19937 m_random;
  RSeDatabase m_database;
  // Made from m_database, which therefore has to be declared before it.
  RSeSegment* m_segment = m_database.CreateSegment(u"AmGraphicsSegment");
  std::vector<TGxGroupNode*> m_groups;
  std::vector<Attached> m_attached;
  SmartPtr<TGxSceneSliceCapAttr> m_section;
  std::int32_t m_colors = 0;
};

class WalkOracle : public testing::TestWithParam<int> {};

}  // namespace

TEST_P(WalkOracle, FollowsAnyChanges) {
  RandomScene scene(static_cast<std::uint32_t>(GetParam()));
  // Both viewers live through the whole run and have to follow the scene, one seeing all of it and
  // the other only a piece.
  Viewer whole(scene.Root(), scene.AnyCamera(true)), near(scene.Root(), scene.AnyCamera(false));
  std::string story;
  std::size_t drawn = 0, culled = 0, picked = 0;
  for (int step = 0; step < 120; ++step) {
    // Between no and three changes. As only one viewer is used in a step, the other one gathers
    // changes over several steps before it has to catch up.
    for (std::size_t count = scene.Below(4); count-- > 0;) story += std::string(scene.Change()) + ", ";
    Viewer& viewer = scene.Below(2) ? whole : near;
    if (!scene.Below(3)) viewer.context.GetCamera() = scene.AnyCamera(&viewer == &whole);
    SCOPED_TRACE("step " + std::to_string(step) + " after " +
                 story.substr(story.size() - std::min<std::size_t>(story.size(), 200)));

    // The yardstick: a walk that has seen none of the changes, with the same camera.
    Viewer afresh(scene.Root(), viewer.context.GetCamera());
    // Picking and bounds come before the frame, so the old walk must answer correctly even when it
    // has not drawn since the last changes.
    if (scene.Below(2)) {
      const OlGePoint3d at(scene.Between(-6, 6), scene.Between(-6, 6), 20);
      ASSERT_EQ(viewer.Pick(at), afresh.Pick(at));
      ASSERT_EQ(viewer.Bounds(), afresh.Bounds());
      picked += viewer.Pick(at).size();
    }
    // One step in five draws nothing, which lets changes pile up further.
    if (!scene.Below(5)) continue;
    const std::vector<Numbers> picture = viewer.Frame(), all = afresh.Visit(scene.Root());
    ASSERT_EQ(picture, afresh.Frame());
    // The near view may leave out plates that the visitor draws, so only the wide one has to match
    // it.
    if (&viewer == &whole) {
      ASSERT_EQ(picture, all);
    }
    drawn += picture.size();
    // For the wide view this adds 0, as the sizes were just found equal, so the sum counts what
    // the near view left out.
    culled += all.size() - picture.size();
  }
  EXPECT_GT(std::min({drawn, culled, picked}), 20u);  // there was something to compare
}

INSTANTIATE_TEST_SUITE_P(Seeds, WalkOracle, testing::Range(0, 8));
