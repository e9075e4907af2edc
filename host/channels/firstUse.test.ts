/*
 * Tests that a feature's handlers are loaded at the first call that needs them, and that what is
 * loaded while the program ends is still cleaned up. `slowFamily` connects a family to a real
 * dispatcher and leaves its loading pending until `finish` is called. So a test can send calls
 * before, during and after the loading, then compare the handlers' notes and what the dispatcher
 * reports.
 */
import { expect, it, vi } from "vitest";
import { packFrame } from "../../contract/wire";
import { createDispatch } from "../server/dispatch";
import { createEnding } from "../windows/ending";
import { familyOnFirstUse } from "./firstUse";

const caller = { windowId: "1", pageId: "1" };

/** Makes handlers that are being loaded until `finish` is called. */
function slowFamily() {
  const calls: string[] = [];
  const note = (what: string) => () => void calls.push(what);
  let finish = (_failure?: Error) => {};
  // `finish` is replaced only when `open` runs. So a test must make a call that needs the loaded
  // code before it calls `finish`.
  const open = vi.fn(async () => {
    await new Promise<void>((resolve, reject) => {
      finish = (failure) => (failure ? reject(failure) : resolve());
    });
    return {
      requests: { "terminal:create": note("create"), "terminal:list": note("list") },
      messages: { "terminal:write": note("write") },
    };
  });
  const atHand = { requests: { "terminal:list": note("list at hand") }, messages: {} };
  const { find } = familyOnFirstUse(["terminal:"], open as never, atHand as never);
  const told: unknown[] = [];
  const dispatch = createDispatch(
    find,
    (_to, frame) => told.push(frame),
    (channel) => told.push(channel),
  );
  const call = (name: string, id = 0) => {
    const kind = name === "write" ? "message" : "request";
    dispatch(caller, packFrame({ kind, id, channel: `terminal:${name}`, args: [] }));
  };
  // This wrapper looks up `finish` when it's called. Returning the variable itself would hand out
  // the first function, which does nothing.
  return { calls, open, told, call, finish: (failure?: Error) => finish(failure) };
}

it("loads a family once, not for what is at hand, and keeps the order of the calls that come meanwhile", async () => {
  const { calls, open, call, finish } = slowFamily();
  call("list");
  expect(open).not.toHaveBeenCalled();
  // "create" has no handler at hand, so it starts the loading. From then on "list" waits too, or
  // it would overtake "create" and "write".
  for (const name of ["create", "write", "list"]) call(name);
  finish();
  await expect.poll(() => calls).toEqual(["list at hand", "create", "write", "list"]);
  call("write");
  // Once the family is loaded, a call reaches its handler at once, so the fifth note needs no
  // polling.
  expect(calls).toHaveLength(5);
  expect(open).toHaveBeenCalledOnce();
});

it("leaves no call without a word when a family can't be loaded", async () => {
  const { told, call, finish } = slowFamily();
  call("create", 7);
  call("write");
  finish(new Error("gone"));
  // A request fails under its own id. A message has no answer that could carry the error, so its
  // channel is reported instead.
  await expect.poll(() => told).toEqual([{ kind: "failure", id: 7, error: "Error: gone" }, "terminal:write"]);
});

it("cleans up after a feature that was loaded while the program ends", async () => {
  const steps: string[] = [];
  const exit = vi.spyOn(process, "exit").mockImplementation((() => void steps.push("exit")) as never);
  const ending = createEnding(
    { mayQuit: async () => true, canBeAnswered: () => false },
    { settled: async () => {}, error: console.error },
  );
  // The inner step is registered while the outer one already runs. It must still come before the
  // exit.
  ending.before(async () => ending.before(() => steps.push("late")));
  await ending.request();
  exit.mockRestore();
  expect(steps).toEqual(["late", "exit"]);
});
