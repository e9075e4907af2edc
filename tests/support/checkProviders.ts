import { afterAll, expect } from "vitest";
import { started } from "./provider/started";

// Runs after the file's own hooks, so no file can forget to ask.
afterAll(() => {
  expect(started.flatMap((provider) => provider.problems())).toEqual([]);
});
