#pragma once

class FWxSceneDoc;
class TGxGraphicsContext;

// What the application's sketching command tells the scene while it runs.
class TGxSVxClientContext {
 public:
  static TGxSVxClientContext* Get() { return s_current; }  // null while no command runs
  static void Set(TGxSVxClientContext* context) { s_current = context; }

  virtual ~TGxSVxClientContext() = default;

  // True: the document's active sketch is drawn at once, and updates of what is cached wait.
  virtual bool QueryDocument(FWxSceneDoc*) { return false; }
  virtual TGxGraphicsContext* GetGraphicsContext(FWxSceneDoc*) { return nullptr; }

 private:
  [[gnu::visibility("default")]] static inline TGxSVxClientContext* s_current = nullptr;
};
