#pragma once

#include "tests/support/CachedScene.h"

#include <gtest/gtest.h>

// A machine of a bolt (1) and an axle (2), which has two bolts (2:3, 2:4). Every test has to leave the transient
// segment as it found it.
class CachedCore : public testing::Test {
 protected:
  using Node = TGxSceneNode;

  CachedCore() {
    machine.Place(1, &bolt, At(10));
    machine.Place(2, &axle, At(20));
    axle.Place(3, &bolt, At(3));
    axle.Place(4, &bolt, At(4));
  }
  void SetUp() override { m_transient = handmade::TransientObjects(); }
  void TearDown() override { EXPECT_EQ(handmade::TransientObjects(), m_transient); }

  static double XOf(Node* node) { return node->Matrix(nullptr)(0, 3); }

  // The value of that name in the object's dump.
  static std::string Dumped(IDumpObj& object, const WString& name) {
    RSeDumpAttrs attrs;
    object.Dump_Attributes(attrs);
    for (const auto& [key, value] : attrs.Attrs())
      if (key == name) return ToUtf8(value);
    return "missing";
  }
  static bool IsLoaded(IDumpObj& component) {
    RSeDumpAttrs yes;
    yes.AddAttr(u"", true);
    return Dumped(component, u"Loaded") == ToUtf8(yes.Attrs()[0].second);
  }

  handmade::File bolt{IFxDocument::Part}, axle{IFxDocument::Assembly}, machine{IFxDocument::Assembly};

 private:
  std::size_t m_transient = 0;
};
