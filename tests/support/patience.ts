import { vi } from "vitest";

// Waiting ends as soon as what is awaited is there, so a long limit costs nothing; a short one fails on a
// busy machine.
const LIMIT_MS = 15_000;

const { waitFor, waitUntil } = vi;
vi.waitFor = (condition, options) =>
  waitFor(condition, typeof options === "number" ? options : { timeout: LIMIT_MS, ...options });
vi.waitUntil = (condition, options) =>
  waitUntil(condition, typeof options === "number" ? options : { timeout: LIMIT_MS, ...options });

if (typeof document !== "undefined") {
  const { configure } = await import("@testing-library/react");
  configure({ asyncUtilTimeout: LIMIT_MS });
}
