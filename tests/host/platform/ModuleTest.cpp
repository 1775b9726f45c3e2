/*
 * Loads and unloads a small test library and looks for the traces it leaves in the process: its
 * text command and its CDynLinkLibrary entry.
 */
#include "host/platform/HostState.h"
#include "host/platform/Module.h"
#include "host/utility/UTxTextCommand.h"

#include <gtest/gtest.h>

TEST(Module, LeavesNothingBehind) {
  EXPECT_EQ(LoadModule(u"/no/such/module.so"), nullptr);
  EXPECT_EQ(UTxTextCommand::Find(u"module"), nullptr);

  void* module = LoadModule(TEST_MODULE);
  ASSERT_NE(module, nullptr);
  // A second load returns the same handle and adds no entry, but it counts: the module stays until
  // it has been unloaded twice.
  EXPECT_EQ(LoadModule(TEST_MODULE), module);
  ASSERT_EQ(CDynLinkLibrary::All().size(), 1u);
  UnloadModule(module);
  UTxTextCommandParameters none(u"");
  ASSERT_NE(UTxTextCommand::Find(u"module"), nullptr);
  EXPECT_EQ(UTxTextCommand::Find(u"module")->Execute(none), u"here");

  UnloadModule(module);
  EXPECT_EQ(UTxTextCommand::Find(u"module"), nullptr);
  EXPECT_TRUE(CDynLinkLibrary::All().empty());
  UnloadModule(nullptr);
}

TEST(Module, MayBeRefused) {
  HostState::Get().refuseModules = true;
  EXPECT_EQ(LoadModule(TEST_MODULE), nullptr);
  EXPECT_EQ(UTxTextCommand::Find(u"module"), nullptr);
  // The state is shared by the whole process, so without this reset later tests could not load
  // modules.
  HostState::Get() = {};
}
