// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { projectStorageKey, useGlobalStore } from "../../core";
import { followHostTurns } from "./generatingFlags";
import { noteModelCompatibility } from "./noteModelCompatibility";
import { repairProjectStorageKeys } from "./repairProjectStorageKeys";

let host: ReturnType<typeof createFakeTransport>;
// Each test gets a new fake host and empty storage. The stores aren't reset, so each test sets the
// state it depends on.
beforeEach(() => {
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  localStorage.clear();
});

test("shows the chats that the host says are at work, though it fails to tell of one", async () => {
  const chats = chatStore.getState();
  // Only "three" starts as generating, the opposite of what the host will say, so the test sees a
  // flag being cleared as well as one being set.
  for (const id of ["one", "two", "three"]) chats.updateChatState({ isGenerating: id === "three" }, id);
  host.answer("chat:is-generating", (id: string) => {
    if (id === "one") throw new Error("unknown chat");
    return id === "two";
  });
  followHostTurns();
  // The host is asked in the background, hence the wait. "one" fails and keeps its false, "two"
  // becomes true and "three" false.
  await vi.waitFor(() => expect(chatStore.getState().generatingSessionIds).toEqual(["two"]));
  // A chat whose query failed must still follow later events from the host.
  host.emit("chat:generating-changed", { chatId: "one", isGenerating: true });
  expect(chatStore.getState().generatingSessionIds).toEqual(["one", "two"]);
});

test("moves what Windows stored under another spelling of a folder, and loses nothing", () => {
  // With any other separator the repair returns 0 at once.
  window.hostAPI.pathSep = "\\";
  // Builds a key without normalizing the path: "c:/App" and "moved" give
  // "project:c%3A%2FApp:moved".
  const spelled = (path: string, name: string) => `project:${encodeURIComponent(path)}:${name}`;
  const canonical = (name: string) => projectStorageKey("C:\\App", name);
  localStorage.setItem(spelled("c:/App", "moved"), "1");
  localStorage.setItem(spelled("c:/App", "differs"), "old");
  localStorage.setItem(canonical("differs"), "new");
  // The path part is cut off in the middle of a percent escape and can't be decoded, so the key
  // has to stay untouched.
  localStorage.setItem("project:%E0%A4%A:broken", "stays");
  // Makes sure the two spellings really give different keys; otherwise there would be nothing to
  // move.
  expect(canonical("moved")).not.toBe(spelled("c:/App", "moved"));
  // "differs" isn't counted: its canonical key was taken, so the old value was set aside, not
  // moved.
  expect(repairProjectStorageKeys()).toBe(1);
  // Compares the whole storage, so a leftover old key would fail the test too.
  expect({ ...localStorage }).toEqual({
    [canonical("moved")]: "1",
    [canonical("differs")]: "new",
    [`project-orphan:${spelled("c:/App", "differs").slice("project:".length)}`]: "old",
    "project:%E0%A4%A:broken": "stays",
  });
});

test("learns a model's protocol, but leaves the user's choice alone", () => {
  const model = { id: "m", name: "m" };
  const provider = { id: "p", name: "p", apiEndpoint: "https://p", apiKey: "" };
  const detect = () => {
    // The cast allows an event with just the fields that matter here.
    noteModelCompatibility({
      id: "request",
      modelCompatibilityDetected: { providerId: "p", modelId: "m", apiCompatibility: "responses" },
    } as never);
    // Reads the state anew, because an update may have replaced the provider and model objects.
    return useGlobalStore.getState().providers.find(({ id }) => id === "p")?.models[0];
  };
  useGlobalStore.setState({ providers: [{ ...provider, models: [model] }] });
  expect(detect()).toMatchObject({ apiCompatibility: "responses", apiCompatibilitySource: "auto" });
  // The protocol differs from the detected "responses", so only the source "user" can prevent the
  // update.
  const chosen = { ...model, apiCompatibility: "completions", apiCompatibilitySource: "user" } as never;
  useGlobalStore.setState({ providers: [{ ...provider, models: [chosen] }] });
  expect(detect()).toEqual(chosen);
});
