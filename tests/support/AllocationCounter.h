#pragma once

// Allocations of all threads since the program started. Linking it replaces the global operator new.
long AllocationCount();
