/*
 * Exercises the host's versions of the Windows calls for drawing, windows, streams, storages and
 * threads. Bitmap failures and windows live in the one HostState, so tests that change it put back
 * an empty state at the end. Objects with reference counts are followed down to their last
 * Release, whose result shows whether a reference was left over.
 */
#include "host/platform/HostState.h"
#include "host/platform/Ole.h"
#include "host/platform/System.h"

#include <gtest/gtest.h>

#include <thread>

TEST(CDC, DrawsOnItsBitmap) {
  HDC dc = CreateCompatibleDC(nullptr);
  const BITMAPINFO header{.width = 3, .height = 2};
  void* bits = nullptr;
  HBITMAP bitmap = CreateDIBSection(dc, &header, 0, &bits, nullptr, 0);
  ASSERT_NE(bitmap, nullptr);
  EXPECT_EQ(SelectObject(dc, bitmap), nullptr);
  // Reaches beyond the bitmap on the top and right, so clipping must leave the single pixel in
  // column 2 of the top row.
  const CRect topRight(2, -5, 9, 1);
  EXPECT_TRUE(FillRect(dc, &topRight, 0x030201));
  // Rows of 9 bytes take 12; the top row is the last one.
  const auto* bytes = static_cast<const std::uint8_t*>(bits);
  // Colours keep red in the lowest byte while pixels are stored blue first, so 0x030201 becomes 3,
  // 2, 1.
  EXPECT_EQ(std::vector<std::uint8_t>(bytes + 12 + 6, bytes + 12 + 9), (std::vector<std::uint8_t>{3, 2, 1}));
  EXPECT_EQ(std::count(bytes, bytes + 24, 0), 21);
  EXPECT_EQ(CDC::FromHandle(dc)->GetCurrentObject(7), bitmap);
  // SelectObject hands back what was selected before, and the bitmap is taken out before it is
  // deleted.
  EXPECT_EQ(SelectObject(dc, nullptr), bitmap);
  EXPECT_TRUE(DeleteObject(bitmap));
  EXPECT_TRUE(DeleteDC(dc));

  HostState::Get().failBitmaps = HostState::Get().failDeviceContexts = true;
  EXPECT_EQ(CreateCompatibleDC(nullptr), nullptr);
  EXPECT_EQ(CreateDIBSection(nullptr, &header, 0, &bits, nullptr, 0), nullptr);
  // Without this, later tests would get no bitmaps either.
  HostState::Get() = {};
}

TEST(CWnd, KnowsItsFrame) {
  HWND frame = AddWindow({0, 0, 800, 600}), view = AddWindow({10, 10, 400.9, 300}, frame);
  // The fraction of 400.9 is cut off, not rounded up.
  EXPECT_EQ(GetClientRect(view), CRect(10, 10, 400, 300));
  EXPECT_EQ(CWnd::FromHandle(view)->GetParentFrame()->m_hWnd, frame);
  EXPECT_EQ(CWnd::FromHandle(frame)->GetParentFrame(), nullptr);
  HostState::Get() = {};
  EXPECT_EQ(CWnd::FromHandle(view), nullptr);
  EXPECT_TRUE(GetClientRect(view).IsEmpty());
}

TEST(IStream, KeepsBytes) {
  IStream* stream = nullptr;
  ASSERT_EQ(CreateStreamOnHGlobal(nullptr, true, &stream), S_OK);
  std::uint32_t count = 0;
  std::uint64_t position = 0;
  EXPECT_EQ(stream->Write("abcdef", 6, &count), S_OK);
  EXPECT_EQ(stream->Seek(-2, IStream::End, &position), S_OK);
  EXPECT_EQ(position, 4u);
  // The zeros end the string, as Read delivers just two characters.
  char read[8] = {};
  EXPECT_EQ(stream->Read(read, 8, &count), S_OK);
  EXPECT_STREQ(read, "ef");
  EXPECT_EQ(count, 2u);
  EXPECT_LT(stream->Seek(-1, IStream::Start, nullptr), 0);
  // Going past the end is allowed, unlike going before the start; reading there succeeds with 0
  // bytes.
  EXPECT_EQ(stream->Seek(100, IStream::Start, nullptr), S_OK);
  EXPECT_EQ(stream->Read(read, 8, &count), S_OK);
  EXPECT_EQ(count, 0u);
  void* other = nullptr;
  EXPECT_EQ(stream->QueryInterface(IID_IViewObject, &other), E_NOINTERFACE);
  // Reaching 0 also shows that the refused QueryInterface took no reference.
  EXPECT_EQ(stream->Release(), 0u);
}

TEST(IStorage, HoldsTheObjectsThatWereEntered) {
  struct Picture : IViewObject {
    std::uint32_t users = 1;
    CRect drawn;
    HRESULT QueryInterface(const IID& id, void** object) override {
      *object = id == IID_IViewObject ? this : nullptr;
      // Counts the new user and turns the result into 0, which is S_OK.
      return *object ? static_cast<HRESULT>(AddRef() * 0) : E_NOINTERFACE;
    }
    std::uint32_t AddRef() override { return ++users; }
    std::uint32_t Release() override { return --users; }
    HRESULT Draw(std::uint32_t, std::int32_t, void*, void*, HDC, HDC, const RECT* bounds, const RECT*, void*,
                 std::uintptr_t) override {
      drawn = *bounds;
      return S_OK;
    }
  } picture;
  IStorage *root = CreateRootStorage(), *storage = nullptr;
  AddViewObject(root, u"Embedding 7", &picture);
  EXPECT_LT(root->OpenStorage(u"Embedding 8", nullptr, 0x10, nullptr, 0, &storage), 0);
  ASSERT_EQ(root->OpenStorage(u"Embedding 7", nullptr, 0x10, nullptr, 0, &storage), S_OK);
  void* object = nullptr;
  EXPECT_LT(OleLoad(root, IID_IViewObject, nullptr, &object), 0);
  ASSERT_EQ(OleLoad(storage, IID_IViewObject, nullptr, &object), S_OK);
  const CRect bounds(0, 0, 20, 10);
  auto* view = static_cast<IViewObject*>(object);
  EXPECT_EQ(view->Draw(1, -1, nullptr, nullptr, nullptr, nullptr, &bounds, &bounds, nullptr, 0), S_OK);
  EXPECT_EQ(picture.drawn, bounds);
  // The 1 left is the picture's initial count; it lives on the stack and is not deleted by
  // Release.
  EXPECT_EQ(view->Release(), 1u);
  EXPECT_EQ(storage->Release(), 0u);
  EXPECT_EQ(root->Release(), 0u);
}

TEST(System, SeveralThreadsHaveNumbersOfTheirOwn) {
  const std::uint32_t here = GetCurrentThreadId();
  // Starts out equal, so the test fails if the thread never sets it.
  std::uint32_t there = here;
  std::thread([&] { there = GetCurrentThreadId(); }).join();
  EXPECT_NE(there, here);
  EXPECT_EQ(GetCurrentThreadId(), here);
}
