#pragma once

#include "host/scene/walk/TGxRealizer.h"

// What is in view, in the order of the tree, and the drawing of it.
class TGxFrameList {
 public:
  TGxFrameList(TGxGraphicsContext& view, TGxShownSet& shown, TGxRealizer& realizer, TGxRecorder& recorder)
      : m_view(view), m_shown(shown), m_realizer(realizer), m_recorder(recorder) {}

  void Tidy();  // takes out those that are gone, before others get their place

  // Takes in what has changed and what the camera sees, and tells the realizer.
  void Cull(bool hasCameraMoved);
  std::span<TGxShown* const> InView() const { return m_inView; }

  void Draw();

 private:
  void Search();
  void See(TGxShown& shown);
  void TakeOutUnseen();
  void MergeArrivals();
  void DrawOnce();

  TGxGraphicsContext& m_view;
  TGxShownSet& m_shown;
  TGxRealizer& m_realizer;
  TGxRecorder& m_recorder;

  TGxVolume m_volume;
  std::vector<TGxShown*> m_inView, m_arrivals;
  std::vector<std::uint32_t> m_found;
  std::uint32_t m_culling = 0;  // counts the searches
  bool m_seesAll = true;        // nothing is known to lie outside
  bool m_hasUnseen = false;
  bool m_isFirst = true;
};
