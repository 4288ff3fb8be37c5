// What the video manager tells the menus about the device.
#pragma once

void CreateMenuBuffers();   // a device has been created, and the UI area is known
void DestroyMenuBuffers();  // the device is about to go: the menus release their pictures and fonts
void RefreshMenuLayout();   // the size of the screen has changed
