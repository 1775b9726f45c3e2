#pragma once

#include "app/drawing/Plot.h"
#include "host/runtime/RSeNew.h"
#include "host/scene/nodes/TGxGroupNode.h"

#include <optional>
#include <utility>

// Second base of every model object that stands on a sheet. The hooks have it fill the list of a node that has an empty
// one; a node that was loaded or cloned keeps what it came with.
class SheetItem {
 public:
  static SheetItem* Of(const RSeRef<RSeIDed>& model) { return dynamic_cast<SheetItem*>(model.GetTarget()); }
  static SheetItem* ShownBy(TGxSceneNode& node);  // null for a node of anything else

  virtual void Fill(TGxDisplayList& list) const = 0;
  virtual std::optional<OlGeMatrix3d> Place() const { return {}; }  // of a structure node, with its children
  virtual void CatchUp() {}  // its drawing has just been loaded: with what has changed elsewhere since that was saved

  TGxSceneNode* Node() const;  // null while nothing shows it
  void Refresh();              // after a change: fills and places its node anew, and tells its observers

 protected:
  ~SheetItem() = default;
};

// One that is a value: `Content` has `Plot Draw()`, or `Fill(list)`, and maybe `Place()`. SheetItems.h names them.
template <class M, class C>
class ItemOf : public M, public SheetItem {
 public:
  using Model = M;
  using Content = C;

  explicit ItemOf(C content) : m_content(std::move(content)) {}
  explicit ItemOf(const RSeStream* stream) : M(stream) {}

  const C& Get() const { return m_content; }
  template <class Change>
  void Edit(Change change) {
    change(m_content);
    Refresh();
  }

  void Fill(TGxDisplayList& list) const override {
    if constexpr (requires { m_content.Fill(list); }) m_content.Fill(list);
    else if constexpr (requires { m_content.Draw(); }) m_content.Draw().AddTo(list);
  }
  std::optional<OlGeMatrix3d> Place() const override {
    if constexpr (requires { m_content.Place(); }) return m_content.Place();
    else return {};
  }

 protected:
  C m_content;
};

// Makes an item in the parent's segment, and its node as the parent's last child.
//
//   auto& note = AddItem<sheet::GeneralNote>(drawing.SheetNode(), {.at = {3, 5, 0}, .text = u"Deburr"});
//   note.Edit([](auto& content) { content.text = u"Edges broken"; });
template <class Item>
Item& AddItem(TGxGroupNode& parent, typename Item::Content content) {
  Item& item = *RSe::New<Item>(&parent, std::move(content));
  if (TGxSceneNode* node = item.MakeNode()) parent.AddChild(node);
  return item;
}
