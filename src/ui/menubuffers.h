// What the video manager tells the menus about the device.
#pragma once

void CreateMenuBuffers();   // there is one, with a UI area
void DestroyMenuBuffers();  // it is about to go: the menus let go of their pictures and fonts
void RefreshMenuLayout();   // for another screen size
