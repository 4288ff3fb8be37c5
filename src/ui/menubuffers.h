// The textures that the menus draw into.
#pragma once

void CreateMenuBuffers();
void DestroyMenuBuffers();
void RefreshMenuLayout();  // fonts and places, for another screen size
