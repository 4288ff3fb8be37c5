// The render device's pools of shared vertex and index buffers.
#pragma once

struct BufferPools {};
