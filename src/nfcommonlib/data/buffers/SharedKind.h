#pragma once

// Where a ring or block lives: in the memory of this process, or in a named section that another process can open.
enum class SharedKind { Heap = 0, Create = 1, Open = 2 };
