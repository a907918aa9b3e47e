// The window's measures in pixels, set by the application, or by a test without one.
#pragma once

namespace warfleet {

struct Screen {
  int width = 1920;
  int height = 1080;
  float pixelsPerPoint = 1;    // of a high-density display
  bool isEnlarged = false;     // in full screen: the picture is coarser than the display
  bool lacksPictures = false;  // some that it shows are still being read
  // What a notch or rounded corners leave free, in pixels from each side.
  float safeLeft = 0, safeRight = 0, safeTop = 0, safeBottom = 0;

  static Screen& Current();

  // What the settings choose. Without a window they only set the measures.
  static void SetWindowed(int width, int height);
  static void SetFullScreen(int width, int height);
  static void SetVerticalSync(bool on);
  static void DisplaySize(int& width, int& height);
};

}  // namespace warfleet
