import { vi } from "vitest";

/** Runs before each file of plain tests, which share their processes: none may find the clock or the window of another. */
vi.useRealTimers();
vi.unstubAllGlobals();
vi.restoreAllMocks();
