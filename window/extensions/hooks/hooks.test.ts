// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { Hook } from "../../../contract";
import { describeHook, draftToHook, hookToDraft } from "./hookDraft";
import { loadHooks, saveHook, useHooksStore } from "./hooksStore";

/**
 * Has its condition in the older `match` and its tool in `matches`. The timeout of 0 checks that a
 * falsy value survives.
 */
const hook: Hook = {
  id: "a",
  name: "Push",
  enabled: false,
  event: "tool_after",
  match: { field: "command", pattern: "^git", isRegex: true },
  matches: [{ field: "toolName", pattern: "Bash" }],
  action: { type: "command", command: "true", timeoutMs: 0 },
};

it("brings an older hook through the editor with its meaning, the trigger first", () => {
  const { match, matches = [], ...rest } = hook;
  // The single `match` is gone from the result and follows the tool in `matches`.
  expect(draftToHook(hookToDraft(hook), hook)).toEqual({ ...rest, matches: [...matches, match] });
  expect(describeHook(hook)).toBe("When the Bash tool runs and command matches “^git” → run a command");
});

it("keeps the hooks that another window saved, and shows none that wasn't written", async () => {
  let stored: unknown[] = [];
  let isFull = false;
  const set = async (_key: string, { globalHooks }: { globalHooks: unknown[] }) => {
    if (isFull) throw new Error("The disk is full.");
    stored = globalHooks;
  };
  Object.assign(window, { storeAPI: { get: async () => ({ globalHooks: stored }), set } });
  await loadHooks(undefined);
  // Its event is not a known one, so this entry must stay in storage without being shown as a
  // hook.
  const unfinished = { id: "by hand", event: "after_tool" };
  // Changes storage after loading, as another window would.
  stored = [unfinished, { ...hook, id: "elsewhere" }];
  // Both saves start at once. Unless they queue, both would read the same list and one would
  // overwrite the other.
  await Promise.all([saveHook("global", hook), saveHook("global", { ...hook, id: "b" })]);
  expect(stored).toMatchObject([{ id: "elsewhere" }, { id: "a" }, { id: "b" }, unfinished]);

  isFull = true;
  await expect(saveHook("global", { ...hook, id: "c" })).rejects.toThrow("full");
  // The failed write must leave the three shown hooks alone; the slice leaves out the unfinished
  // entry.
  expect(useHooksStore.getState().globalHooks).toEqual(stored.slice(0, 3));
});
