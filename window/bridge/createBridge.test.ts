// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { type Bridge, createBridge } from "./createBridge";
import { createFakeTransport, type FakeTransport } from "./fakeTransport";

let transport: FakeTransport;
let bridge: Bridge;

// A new transport for each test, so the record of sent messages starts empty and no listeners are
// left over.
beforeEach(() => {
  transport = createFakeTransport({ "onboarding:should-skip-sync": "true" });
  bridge = createBridge(transport, { isDictationWindow: false, isExecutorWindow: true });
});

describe("blank arguments", () => {
  // Some members throw at once and others return a rejected promise, so callers have to handle the
  // two kinds differently. The last expectation shows that the checks come before sending.
  it("are refused before anything is sent", async () => {
    const { hostAPI, mcpAPI } = bridge;
    expect(() => hostAPI.readFileContent("   ")).toThrow("Invalid empty string input");
    expect(() => mcpAPI.removeServer("a", "user", " ")).toThrow("Invalid empty string input");
    await expect(hostAPI.searchFileNames("", "x")).rejects.toThrow("Invalid empty string input");
    await expect(mcpAPI.setSecrets("a", {}, ["a", " "])).rejects.toThrow(
      "keysToRemove must be an array of non-empty strings",
    );
    expect(transport.sent).toEqual([]);
  });
});

describe("the generic wrapper", () => {
  it("lets through only its own channels", async () => {
    const { ipc } = bridge.hostAPI;
    // The cast gets a forbidden name past the type check, so that the check at run time is what
    // refuses it.
    await expect(ipc.invoke("duplicateNode" as "db:query", "", [])).rejects.toThrow(
      "Channel duplicateNode not allowed",
    );
    expect(() => ipc.on("reopen-closed-tab", () => {})).toThrow("reopen-closed-tab");
    expect(() => ipc.send("routines:executorReady")).toThrow("routines:executorReady");
    expect(transport.sent).toEqual([]);
  });

  it("removes some listeners only by the function that registered them", () => {
    const { ipc } = bridge.hostAPI;
    const listener = vi.fn();
    const stop = ipc.on("companion:audio", listener);
    // Has no effect for this channel, so the event that follows still arrives. Only the function
    // returned by "on" ends the subscription.
    ipc.removeListener("companion:audio", listener);
    transport.emit("companion:audio");
    expect(listener).toHaveBeenCalledTimes(1);
    stop();
    transport.emit("companion:audio");
    expect(listener).toHaveBeenCalledTimes(1);
  });
});

// The pattern is anchored at both ends, so the message must consist of exactly the prefix with the
// channel name and the host's own error text.
it("keeps a failure's text as the host gave it", async () => {
  transport.answer("store:get", () => {
    throw new Error("ENOENT: no such file");
  });
  await expect(bridge.storeAPI.get("x")).rejects.toThrow(
    /^Error invoking remote method 'store:get': Error: ENOENT: no such file$/,
  );
});

it("hands over one request's events and stops after the last", () => {
  const listener = vi.fn();
  bridge.hostAPI.onLLMResponseWithAutoCleanup("a", listener);
  transport.emit("llm:response", { id: "b", done: true });
  transport.emit("llm:response", { id: "a", delta: { type: "content", text: "x" } });
  transport.emit("llm:response", { id: "a", done: true });
  transport.emit("llm:response", { id: "a", done: true });
  // The event for "b" is filtered out. The first one for "a" has no "done" field, the second ends
  // the subscription, and the third is therefore not delivered.
  expect(listener.mock.calls.map(([, event]) => event.done)).toEqual([undefined, true]);
});

// The method takes the request id first and the text second, but the channel expects them the
// other way round. Both are strings, so the compiler wouldn't notice a swap.
it("sends a steered message with its text first", async () => {
  transport.answer("llm:inject-user-message", () => {});
  await bridge.hostAPI.injectUserMessage("request", "text", [], "injection");
  expect(transport.sent).toEqual([["llm:inject-user-message", "text", "request", [], "injection"]]);
});

it("registers a terminal listener once, however often it subscribes", () => {
  const listener = vi.fn();
  bridge.terminalAPI.onData(listener);
  bridge.terminalAPI.onData(listener);
  transport.emit("terminal:data", { id: 1, data: "x" });
  expect(listener.mock.calls).toEqual([[{ id: 1, data: "x" }]]);
  // Removal takes the original listener, and one call is enough although it was added twice.
  bridge.terminalAPI.removeOnData(listener);
  transport.emit("terminal:data", { id: 1, data: "y" });
  expect(listener).toHaveBeenCalledTimes(1);
});

it("takes only a plain yes for skipping the onboarding", () => {
  // The fake host answers with the text "true" rather than the boolean, and that doesn't count as
  // a yes.
  expect(bridge.hostAPI.skipOnboarding).toBe(false);
  expect(bridge.routinesAPI.isExecutorWindow).toBe(true);
});

it("tells a finished storage move to the first who asks, once", () => {
  const first = vi.fn();
  const second = vi.fn();
  // Sent before anyone listens, so the bridge has to remember it. The first listener uses it up
  // and is finished; the second gets nothing until the next event.
  transport.emit("migration:completed");
  bridge.hostAPI.onMigrationCompleted(first);
  bridge.hostAPI.onMigrationCompleted(second);
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 0]);
  transport.emit("migration:completed");
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 1]);
});

it("hands over old settings as values, leaving out what is missing", () => {
  localStorage.setItem("app:theme", '{"dark":true}');
  localStorage.setItem("plain", "not json");
  transport.emit("migration:request-localStorage", ["app:theme", "plain", "missing"]);
  // The "app:" prefix is dropped from the key. Text that is valid JSON is parsed, other text is
  // passed on as it is, and a key without a stored value doesn't appear.
  expect(transport.sent).toEqual([
    ["migration:localStorage-data", { theme: { dark: true }, plain: "not json" }],
  ]);
});

it("discards unsaved files in order and reports it", () => {
  const seen: unknown[] = [];
  for (const name of ["discard-unsaved-files", "monaco-discard-file"])
    window.addEventListener(name, (event) => seen.push((event as CustomEvent).detail));
  for (const filePath of ["/a", "/b"])
    window.dispatchEvent(
      new CustomEvent("monaco-unsaved-changes", { detail: { filePath, hasUnsavedChanges: true } }),
    );
  transport.emit("request-unsaved-files", { reqId: 7 });
  transport.emit("request-discard-all-unsaved-files", { reqId: 8 });
  // The page first gets the whole list in one event, then one event for each file, in the order in
  // which the files were changed.
  expect(seen).toEqual([{ files: ["/a", "/b"] }, { filePath: "/a" }, { filePath: "/b" }]);
  // The first two messages are sent unasked, one for each change, and carry no request id. The
  // other two answer the requests 7 and 8 and return their ids, so that the host can match them.
  expect(transport.sent).toEqual([
    ["unsaved-files-response", { list: ["/a"] }],
    ["unsaved-files-response", { list: ["/a", "/b"] }],
    ["unsaved-files-response", { reqId: 7, list: ["/a", "/b"] }],
    ["discard-all-unsaved-files-complete", { reqId: 8 }],
  ]);
  // After the discard the bridge no longer counts any file as unsaved.
  expect(bridge.hostAPI.getUnsavedFiles()).toEqual([]);
});

it("opens a file with the six known fields only", () => {
  const seen = vi.fn();
  window.addEventListener("vantre-show-monaco-editor", (event) => seen((event as CustomEvent).detail));
  transport.emit("file:open-in-editor", { filePath: "/a", startLine: 3, other: 1 });
  // The unknown field "other" must be gone. Known fields that weren't sent may be missing or
  // undefined, since this matcher treats both alike.
  expect(seen).toHaveBeenCalledWith({ filePath: "/a", startLine: 3 });
});
