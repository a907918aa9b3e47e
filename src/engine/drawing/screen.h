// The window's size in pixels, set by the application, or by tests that run without a window.
#pragma once

namespace warfleet {

struct Screen {
  int width = 1920;
  int height = 1080;
  float pixelsPerPoint = 1;    // more than 1 on a high-density display
  bool isEnlarged = false;     // full-screen frames are smaller than the display and are scaled up
  bool lacksPictures = false;  // some pictures on the screen are still loading
  // Margins for a notch or rounded corners, in pixels from each side.
  float safeLeft = 0, safeRight = 0, safeTop = 0, safeBottom = 0;

  static Screen& Current();

  // For the display settings. Without a window, only SetWindowed has an effect: it changes the size above.
  static void SetWindowed(int width, int height);
  static void SetFullScreen(int width, int height);
  static void SetVerticalSync(bool on);
  static void DisplaySize(int& width, int& height);
};

}  // namespace warfleet
