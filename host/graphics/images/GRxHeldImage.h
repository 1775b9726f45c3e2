#pragma once

#include <utility>

class GRxImage;

// The hold of a provider or a texture style on an image, which goes with the last hold. Null holds nothing.
class GRxHeldImage {
 public:
  explicit GRxHeldImage(GRxImage* image = nullptr);
  GRxHeldImage(GRxHeldImage&& other) noexcept : m_image(std::exchange(other.m_image, nullptr)) {}
  GRxHeldImage& operator=(GRxHeldImage other) noexcept {
    std::swap(m_image, other.m_image);
    return *this;
  }
  ~GRxHeldImage();

  GRxImage* Get() const { return m_image; }

  // Leaves the image to whoever has taken it over by a plain pointer. Once it has had a second hold, that is nobody.
  void HandOver();

 private:
  GRxImage* m_image;
};
