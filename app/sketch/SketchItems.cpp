/*
 * Turns the entities of a sketch into display list items and keeps the node's maps from entity to
 * item, for sketches in a plane and in space alike. One Drawer template does the drawing, and
 * Planar or InSpace supplies the host types. Build and Update each run a Drawer over entities, and
 * Update first deletes the items of those that are gone. The maps are the shared state: markers,
 * curves, texts and dimensions are looked up there and kept, while constraint glyphs, rings and
 * freedom arrows are deleted and made again. For a loaded node, the FindUnmappedItems functions
 * fill further maps from the proxies on the items.
 */
#include "app/sketch/SketchItems.h"

#include "app/drafting/TextStyles.h"
#include "app/sketch/SketchDimensions.h"
#include "app/sketch/SketchGlyphs.h"
#include "host/runtime/RSeMetaType.h"
#include "host/scene/attributes/TGxColorMaterialPrimAttr.h"
#include "host/scene/attributes/TGxPrimAttrs.h"
#include "host/scene/lists/TGxDisplayListBuilder.h"
#include "host/scene/lists/TGxDisplayListPolyLine.h"
#include "host/scene/lists/TGxDisplayListSymbols.h"
#include "sketchnodes/sketch/DimensionItems.h"
#include "sketchnodes/sketch/S3xSketch3dNode.h"
#include "sketchnodes/sketch/SCxSketchNode.h"
#include "sketchnodes/sketch/SketchProxies.h"

namespace {

using Item = RSeRef<TGxDisplayListItem>;

constexpr std::uint32_t c_freedomListId = 2;  // all other items have id 0, but for the constraint list
constexpr double c_glyphPixels = 15;
constexpr std::int32_t c_dot = TGxDisplayListPoint::HotPoint, c_ring = TGxDisplayListPoint::WorkPointOutline;

// Depth priorities: in front of the face or picture on which the sketch lies; glyphs, which are made again and again,
// in front of the rest in whatever order.
constexpr std::int32_t c_offThePlane = 2, c_overTheSketch = 3;

// Priorities of line styles: a placement may impose another on curves, but signs and dimensions are only read when
// their lines are whole.
constexpr std::int32_t c_forAll = 0, c_keptBySigns = 3;

struct Look {
  GRxColor color;
  float width;  // pixels
  bool isDashed = false;
  std::int32_t depth = c_offThePlane, linePriority = c_forAll;
};
constexpr Look c_curves{{0.05f, 0.15f, 0.6f, 1}, 2}, c_construction{{0.8f, 0.42f, 0, 1}, 1, true};
constexpr Look c_dimensions{{0.08f, 0.08f, 0.1f, 1}, 1, false, c_offThePlane, c_keptBySigns};
constexpr Look c_glyphs{{0, 0.45f, 0.4f, 1}, 1, false, c_overTheSketch, c_keptBySigns};
constexpr Look c_freedoms{{0.85f, 0.1f, 0.1f, 1}, 1, false, c_overTheSketch, c_keptBySigns};
constexpr Look c_handles{{0.1f, 0.6f, 0.1f, 1}, 1};

// Colour and depth go in with priority 0, so an attribute of higher priority can replace them even
// on glyphs. Only the line style carries the priority of the look.
SmartPtr<TGxPrimAttrStack> NewStack(const RSeVMeta& beside, const Look& look) {
  GRxLineStyle line(GRxLineStyle::Solid, look.width);
  if (look.isDashed) line.SetCustomPattern(1, 0x07FF);
  const SmartPtr<TGxPrimAttrStack> stack = RSe::New<TGxPrimAttrStack>(&beside);
  stack->Push(RSe::New<TGxColorMaterialPrimAttr>(&beside, look.color, 0));
  stack->Push(RSe::New<TGxLineStylePrimAttr>(&beside, line, look.linePriority));
  stack->Push(RSe::New<TGxDepthPriorityPrimAttr>(&beside, look.depth, 0));
  return stack;
}

// The item is in the list before the caller has given it attributes or a proxy. As its id is 0, it
// is found again through the node's maps and not by FindItem.
template <class T, class... A>
T& Append(TGxDisplayList& list, A&&... arguments) {
  T* item = RSe::New<T>(&list, std::forward<A>(arguments)...);
  list.Add(item, 0);
  return *item;
}

template <class Proxy, class... A>
void Attach(TGxDisplayListItem& item, A&&... arguments) {
  item.SetModelProxy(RSe::New<Proxy>(&item, std::forward<A>(arguments)...));
  // The link runs both ways: the item holds its proxy, and the proxy must be told which item it
  // stands for.
  item.GetModelProxy()->SetDisplayListItem(&item);
}

// Passes over an empty reference and an item that is in no list, so callers can hand in the result
// of a lookup unchecked. The maps are left as they are: the caller enters a new item or erases the
// entry.
void Delete(Item item) {
  if (item.HasTarget() && item->GetParent().HasTarget()) item->GetParent()->Remove(item, true);
}

// How the two kinds of sketch differ.
struct Planar {
  using Node = SCxSketchNode;
  using Model = RDxPlanarSketch;
  using Geometry = RDxGeometry2;
  using Constraint = RDxConstraint2;
  using ConstraintType = RDxConstraint2Type::Constraint2Type;
  using BoxProxy = KWxGeoConstraintBoxModelProxy;
  using GlyphProxy = KWxGeoConstraintModelProxy;
  // A pointer to the node's setter, as the two node classes name it differently. Dimensions and
  // constraint glyphs are both entered through it.
  static constexpr auto MapConstraint = &Node::ConstraintMapSet;
  static constexpr bool c_glyphsFaceTheViewer = false;

  static void AttachToPoint(TGxDisplayListItem& item, EntityRef point) {
    Attach<KWxPoint2ModelProxy>(item, RSeRef<RDxGeometry2>(point));
  }
  static void AttachToCurve(TGxDisplayListItem& item, EntityRef curve) {
    Attach<KWxCurve2ModelProxy>(item, RSeRef<RDxCurve2>(curve), false);
  }
};

struct InSpace {
  using Node = S3xSketch3dNode;
  using Model = RDxSketch3d;
  using Geometry = RDxGeometry3;
  using Constraint = RDxConstraint3;
  using ConstraintType = RDxConstraint3::Constraint3Type;
  using BoxProxy = KWxGeoConstraint3BoxModelProxy;
  using GlyphProxy = KWxGeoConstraint3ModelProxy;
  static constexpr auto MapConstraint = &Node::DimConstraintMapSet;
  static constexpr bool c_glyphsFaceTheViewer = true;

  static void AttachToPoint(TGxDisplayListItem& item, EntityRef point) {
    Attach<S3xPoint3ModelProxy>(item, RSeRef<RDxPoint3>(point));
  }
  static void AttachToCurve(TGxDisplayListItem& item, EntityRef curve) {
    Attach<S3xCurve3ModelProxy>(item, RSeRef<RDxCurve3>(curve));
  }
};

// Makes the item of an entity where the node has none, and gives it the entity's shape.
template <class Kind>
class Drawer {
  using GeometryRef = RSeRef<typename Kind::Geometry>;
  using ConstraintRef = RSeRef<typename Kind::Constraint>;

 public:
  // Dereferences the node's display list, so the caller must have checked that there is one, as
  // Build and Update do.
  explicit Drawer(typename Kind::Node& node) : m_node(node), m_list(*node.GetDisplayList().GetTarget()) {}

  // The constraint list comes first, where each pick finds it at once.
  void Begin() {
    // Items without attributes of their own, such as ordinary curves and point markers, take this
    // look from the list. Update does not set it again.
    m_list.SetAttributes(NewStack(m_list, c_curves));
    Constraints();
  }

  // A geometric constraint matches none of these cases, as its glyphs are drawn with the geometry
  // that uses it. When a constraint is added, changed or removed, that geometry must therefore be
  // among the updated entities.
  void Show(EntityRef entity) {
    if (const auto* curve = As<SketchCurve>(entity)) ShowCurve(entity, *curve);
    else if (const auto* point = As<SketchPoint>(entity)) ShowPoint(entity, *point);
    else if (As<SketchDimension>(entity)) ShowDimension(entity);
    else if constexpr (std::is_same_v<Kind, Planar>) ShowText(entity);
  }

 private:
  // Looks in this Drawer first, then in the node, and makes the list only if neither has it. An
  // update thus goes on filling the list that an earlier build made.
  TGxDisplayList& Constraints() {
    if (!m_constraints.HasTarget() && !m_node.GetConstraintsDL(m_constraints)) {
      m_constraints = RSe::New<TGxDisplayList>(&m_list);
      m_constraints->SetAttributes(NewStack(m_list, c_dimensions));
      m_list.AddFront(m_constraints, SketchNodeBase::c_constraintListId);
    }
    return *m_constraints.GetTarget();
  }

  // Made at first use, then handed to each item of that look which this Drawer makes. Nothing
  // meant for a single item may be pushed onto it.
  SmartPtr<TGxPrimAttrStack> Shared(SmartPtr<TGxPrimAttrStack>& stack, const Look& look) {
    if (!stack) stack = NewStack(m_list, look);
    return stack;
  }

  void ShowCurve(EntityRef entity, const SketchCurve& curve) {
    auto* line = As<TGxDisplayListPolyLine>(m_node.LookUp(GeometryRef(entity)));
    if (!line) {
      line = &Append<TGxDisplayListPolyLine>(m_list);
      if (curve.isConstruction) line->SetAttributes(Shared(m_constructionLook, c_construction));
      Kind::AttachToCurve(*line, entity);
      m_node.GeomMapSet(GeometryRef(entity), line);
    }
    // Runs for new and kept items alike: a new line has no points until here, and a kept one gets
    // its new shape without losing its proxy or its place in the map.
    line->SetPoints(curve.Sample());
    ShowConstraintsAt(entity, curve);
  }

  void ShowPoint(EntityRef entity, const SketchPoint& point) {
    auto* marker = As<TGxDisplayListPoint>(m_node.LookUp(GeometryRef(entity)));
    if (!marker) {
      marker = &Append<TGxDisplayListPoint>(m_list, point.at, c_dot);
      Kind::AttachToPoint(*marker, entity);
      m_node.GeomMapSet(GeometryRef(entity), marker);
    }
    // A new marker already stands here; this moves one that was kept.
    marker->SetPosition(point.at);
    ShowConstraintsAt(entity, point);
    if constexpr (std::is_same_v<Kind, Planar>)
      if (point.isFree) ShowFreedom(entity, point);
  }

  // Receives whatever Show could not place in a planar sketch, constraints included, so anything
  // but a text must leave at once.
  void ShowText(EntityRef entity) {
    const auto* text = As<SketchText>(entity);
    if (!text) return;
    const RSeRef<RDxString> model(entity);
    auto* item = As<TGxDisplayListText>(m_node.LookUp(model));
    if (!item) {
      GRxTextStyleTemplate font;
      font.height = static_cast<float>(text->height);
      item = &Append<TGxDisplayListText>(m_list, text->text, text->at, OlGeVector3d::kXAxis);
      item->SetTextStyle(TextStyleId(TextStylesOf(m_list), font));
      Attach<KWxStringProxy>(*item, model);
      m_node.StringMapSet(model, item);
    }
    item->SetPosition(text->at);
  }

  // One that was drawn before is filled at once: a drag then needs no second frame to have the right box.
  void ShowDimension(EntityRef entity) {
    // The name declared in this condition is still in scope in the else branch, where it is null
    // and takes the new item.
    if (auto* item = As<KWxBaseStateDimensionItem>(m_node.LookUp(ConstraintRef(entity)))) {
      if (item->IsValid()) LayOutWithoutView(*item);
    } else if ((item = NewDimensionItem(entity, m_list))) {
      // A dimension lies in the constraint list and so takes its look from there. If
      // NewDimensionItem gave nothing, neither the list nor the map is touched.
      Constraints().Add(item, 0);
      (m_node.*Kind::MapConstraint)(ConstraintRef(entity), item);
    }
  }

  // A list whose unit is a glyph's size on the screen, with its origin on the anchor.
  TGxDisplayList& AppendGlyphList(TGxDisplayList& parent, const OlGePoint3d& anchor) {
    TGxDisplayList& list = Append<TGxDisplayList>(parent);
    // With 15 pixels to a unit, an offset of 2 inside this list is 30 pixels on the screen at any
    // zoom.
    list.PushAttribute(RSe::New<TGxNonScalablePrimAttr>(&list, c_glyphPixels, OlGePoint3d(), 1, 0));
    if (Kind::c_glyphsFaceTheViewer) list.PushAttribute(RSe::New<TGxBillboardPrimAttr>(&list, OlGePoint3d(), 0));
    // Both attributes above work about the list's own origin, so the anchor has to come in through
    // the transform. Coordinates inside the list are then offsets from the anchor, in glyph units.
    list.SetTransform(OlGeMatrix3d::translation(anchor.asVector()));
    return list;
  }

  // Coincidence is a ring around the point; all other constraints stand in a row, the geometry's box.
  void ShowConstraintsAt(EntityRef entity, const SketchEntity& geometry) {
    // The old row and ring go even if no constraint is left, since the loop below makes only what
    // is needed now. ShowRing also relies on this: a ring that it still finds must come from the
    // same pass.
    Delete(m_node.LookUpGeometry(GeometryRef(entity)));
    Delete(m_node.LookUpCoincidentDot(GeometryRef(entity)));
    std::vector<EntityRef> row;
    for (const EntityRef& user : geometry.users) {
      const auto* constraint = As<SketchConstraint>(user);
      // A point used by one horizontal and two coincident constraints gets a row of one glyph and
      // a single ring. At a curve, coincidence leaves no sign, as the ring is drawn at the point.
      if (constraint && constraint->kind != SketchConstraint::Coincident) row.push_back(user);
      else if (constraint && As<SketchPoint>(entity)) ShowRing(entity, user);
    }
    if (!row.empty()) ShowRow(entity, row);
  }

  void ShowRing(EntityRef point, EntityRef constraint) {
    // Further coincidences at the same point share the ring and only gain a map entry, so its
    // proxy names the first of them. Deleting the item of any of these constraints removes the
    // shared ring, and it returns when the point is shown again.
    if (const Item shown = m_node.LookUpCoincidentDot(GeometryRef(point)); shown.HasTarget())
      return (m_node.*Kind::MapConstraint)(ConstraintRef(constraint), shown);
    auto& ring = Append<TGxDisplayListPoint>(Constraints(), As<SketchPoint>(point)->at, c_ring);
    m_node.CoincidentDotMapSet(GeometryRef(point), &ring);
    EnterGlyph(ring, point, constraint, 0);
  }

  void ShowRow(EntityRef geometry, const std::vector<EntityRef>& row) {
    // In glyph units: at 15 pixels each, neighbours are 17.25 pixels apart, which leaves 2.25
    // between glyphs one unit wide.
    constexpr double c_pitch = 1.15, c_standOff = 0.95;
    const GlyphPlace place = GlyphPlaceOf(geometry);
    // A side of length zero means that there is no place for a row, so none is made.
    if (place.side.isZeroLength()) return;
    TGxDisplayList& box = AppendGlyphList(Constraints(), place.anchor);
    Attach<typename Kind::BoxProxy>(box, GeometryRef(geometry));
    m_node.BoxMapSet(GeometryRef(geometry), &box);

    // A list that faces the viewer has the screen's axes, so a side in the sketch would mean
    // nothing there. The fixed one puts the first glyph about 9 pixels to the right of the anchor
    // and 16 above it.
    const OlGeVector3d side = Kind::c_glyphsFaceTheViewer ? OlGeVector3d(0.65, 1.1, 0) : place.side;
    for (std::size_t i = 0; i < row.size(); ++i) {
      // The row grows away from the geometry, to the left if the side points left and otherwise to
      // the right. With a side of (-1, 0, 0), the glyph at index 2 stands at -0.95 - 2.3 = -3.25
      // units, or 48.75 pixels left of the anchor.
      const OlGeVector3d onwards((side.x < 0 ? -c_pitch : c_pitch) * static_cast<double>(i), 0, 0);
      // Each glyph has a list of its own, so that it can carry its own proxy although it may
      // consist of several lines and texts.
      TGxDisplayList& glyph = Append<TGxDisplayList>(box);
      ConstraintGlyph(As<SketchConstraint>(row[i])->kind)
          .TransformBy(OlGeMatrix3d::translation(side * c_standOff + onwards))
          .AddTo(glyph, TextStylesOf(glyph));
      EnterGlyph(glyph, geometry, row[i], static_cast<std::int32_t>(i));
    }
  }

  // Of a constraint's glyphs the map names the one that was made last.
  void EnterGlyph(TGxDisplayListItem& glyph, EntityRef geometry, EntityRef constraint, std::int32_t index) {
    const SketchConstraint& data = *As<SketchConstraint>(constraint);
    glyph.SetAttributes(Shared(m_glyphLook, c_glyphs));
    // The kind is cast and not translated, so the values of SketchConstraint's kinds must agree
    // with those of both host enumerations. The index is the place in the row, and 0 for a ring.
    Attach<typename Kind::GlyphProxy>(glyph, RSeRef<typename Kind::Model>(data.sketch), ConstraintRef(constraint),
                                      GeometryRef(geometry), static_cast<typename Kind::ConstraintType>(data.kind),
                                      index);
    (m_node.*Kind::MapConstraint)(ConstraintRef(constraint), &glyph);
  }

  void ShowFreedom(EntityRef entity, const SketchPoint& point) {
    // Found by its id and not through a member or a map, so an update, or a node that was loaded,
    // reaches the same list.
    auto* freedoms = As<TGxDisplayList>(m_list.FindItem(c_freedomListId));
    if (!freedoms) {
      freedoms = RSe::New<TGxDisplayList>(&m_list);
      freedoms->SetAttributes(NewStack(m_list, c_freedoms));
      m_list.Add(freedoms, c_freedomListId);
    }
    // Arrows are not moved but made anew at the point's present position, so the old ones must go
    // first.
    Delete(m_node.LookUpDOF(GeometryRef(entity)));
    TGxDisplayList& arrows = AppendGlyphList(*freedoms, point.at);
    FreedomGlyph().AddTo(arrows, TextStylesOf(arrows));
    Kind::AttachToPoint(arrows, entity);
    m_node.DOFMapSet(GeometryRef(entity), &arrows);
  }

  typename Kind::Node& m_node;
  TGxDisplayList& m_list;
  RSeRef<TGxDisplayList> m_constraints;
  SmartPtr<TGxPrimAttrStack> m_constructionLook, m_glyphLook;
};

template <class Kind>
void Build(typename Kind::Node& node, const SketchContent& sketch) {
  if (!node.GetDisplayList().HasTarget()) return;
  Drawer<Kind> drawer(node);
  drawer.Begin();
  for (const EntityRef& entity : sketch.Entities()) drawer.Show(entity);
}

// What it was is not known any more.
template <class Kind>
void DeleteItemsOf(typename Kind::Node& node, EntityRef gone) {
  // There is no object left whose type could be checked, so the reference is tried as each kind in
  // turn. A map that does not know it gives an empty item, which Delete passes over.
  const auto geometry = RSeRef<typename Kind::Geometry>::UncheckedCast(gone);
  for (const Item& item : {node.LookUp(geometry), node.LookUpGeometry(geometry), node.LookUpCoincidentDot(geometry),
                           node.LookUp(RSeRef<typename Kind::Constraint>::UncheckedCast(gone))})
    Delete(item);
  if constexpr (std::is_same_v<Kind, Planar>) {
    Delete(node.LookUpDOF(geometry));
    Delete(node.LookUp(RSeRef<RDxString>::UncheckedCast(gone)));
  }
  // Comes last, because the lookups above need these entries to find the items.
  node.EraseFromMaps(gone);
}

template <class Kind>
void Update(typename Kind::Node& node, const std::vector<EntityRef>& entities) {
  // A node without a display list has nothing to update. Past this check, items of entities that
  // are gone are deleted before the others are drawn.
  if (!node.GetDisplayList().HasTarget()) return;
  for (const EntityRef& entity : entities)
    if (!entity.HasTarget()) DeleteItemsOf<Kind>(node, entity);
  Drawer<Kind> drawer(node);
  for (const EntityRef& entity : entities) drawer.Show(entity);
}

// Visits only the direct items of the list, not those of lists inside it, and passes over items
// whose proxy is of another type. A null list counts as empty.
template <class Proxy, class Enter>
void ForEachWithProxy(const TGxDisplayList* list, Enter enter) {
  for (std::int32_t i = 0; list && i < list->Size(); ++i)
    if (const Item item = list->GetItem(i); item.HasTarget())
      if (const auto* proxy = RSe::Cast<Proxy>(item->GetModelProxy().get())) enter(*proxy, item);
}

template <class Kind>
void FindUnmappedConstraints(typename Kind::Node& node) {
  RSeRef<TGxDisplayList> constraints;
  if (!node.GetConstraintsDL(constraints)) return;
  ForEachWithProxy<typename Kind::BoxProxy>(
      constraints.GetTarget(), [&](const auto& proxy, Item box) { node.BoxMapSet(proxy.GetRSeRef(), box); });
  // Glyphs in a row have this type of proxy too, but they lie one level deeper, inside their box.
  // Directly in the constraint list only rings have it, so no glyph is entered as a ring.
  ForEachWithProxy<typename Kind::GlyphProxy>(
      constraints.GetTarget(), [&](const auto& proxy, Item ring) { node.CoincidentDotMapSet(proxy.GetGeom(), ring); });
}

}  // namespace

void BuildItems(SCxSketchNode& node, const Sketch& sketch) { Build<Planar>(node, sketch); }
void BuildItems(S3xSketch3dNode& node, const SpaceSketch& sketch) { Build<InSpace>(node, sketch); }

void UpdateItems(SCxSketchNode& node, const std::vector<EntityRef>& entities) { Update<Planar>(node, entities); }
void UpdateItems(S3xSketch3dNode& node, const std::vector<EntityRef>& entities) { Update<InSpace>(node, entities); }

void FindUnmappedItems(SCxSketchNode& node) {
  FindUnmappedConstraints<Planar>(node);
  const TGxDisplayList* all = node.GetDisplayList().GetTarget();
  // The search is confined to the freedom list because the ordinary point markers in the main list
  // carry the same type of proxy.
  ForEachWithProxy<KWxPoint2ModelProxy>(
      all ? As<TGxDisplayList>(all->FindItem(c_freedomListId)) : nullptr,
      [&](const auto& proxy, Item arrows) { node.DOFMapSet(proxy.GetRSeRef(), arrows); });
}

// Points in space get no freedom arrows, so there is no such map to fill.
void FindUnmappedItems(S3xSketch3dNode& node) { FindUnmappedConstraints<InSpace>(node); }

void DrawSplineHandle(TGxDisplayList& list, const SketchCurve& spline, std::size_t point) {
  // Cleared before the index is checked, so a point without a tangent leaves an empty list and not
  // the previous handle.
  list.RemoveAll(true);
  const std::vector<OlGeVector3d> tangents = spline.Tangents();
  if (point >= tangents.size()) return;
  // Each arm is a third of the tangent: at (1, 0, 0) with tangent (3, 0, 0), the grips are at (0,
  // 0, 0) and (2, 0, 0).
  const OlGePoint3d at = spline.Points()[point], before = at - tangents[point] / 3, behind = at + tangents[point] / 3;
  list.SetAttributes(NewStack(list, c_handles));
  TGxDisplayListBuilder::GenItemLine(&list, before, behind);
  for (const OlGePoint3d& grip : {before, behind}) TGxDisplayListBuilder::GenItemHotPoint(&list, grip, c_dot);
  // One proxy on the whole list is enough, since picking climbs from a leaf to the nearest list
  // that has one. The bar and both grips thus stand for the spline's point.
  if (As<RDxPoint2>(spline.on[point])) Planar::AttachToPoint(list, spline.on[point]);
  else InSpace::AttachToPoint(list, spline.on[point]);
}
