// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";

// Debounced and delayed work runs only when a test advances the clock. Local storage is emptied
// after each test because the flags kept there would otherwise be read by the next window.
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});
/**
 * Advancing by zero still runs timers that are due and lets waiting promises continue, so writes
 * that were started can reach the scripted host.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

test("the window starts with what was stored", async () => {
  // This is valid JSON but not a record, so parsing alone wouldn't catch it. The window has to
  // start with an empty object instead.
  localStorage.setItem("app:isAddingModel", "false");
  const { global } = await openScriptedWindow({
    preferences: { theme: "light", workspaceMode: "studio" },
    providerApiKeys: { "2": "key-2" },
    customProviders: [
      { id: "mine", name: "Mine", apiEndpoint: "https://mine.example/v1", apiKey: "", models: [] },
    ],
    apiKeyValidationStatus: {
      "2": { valid: true, checkedAt: "" },
      "1": { valid: false, checkedAt: "", errorMessage: "refused" },
      mine: { valid: false, checkedAt: "", errorMessage: "was away" },
    },
  });
  expect(global()).toMatchObject({ theme: "light", workspaceMode: "studio", isAddingModel: {} });
  // The predefined providers come first in a fixed order, and the stored custom one follows them.
  expect(global().providers.map(({ id }) => id)).toEqual([
    "vantre",
    "1",
    "2",
    "03",
    "3",
    "8",
    "9",
    "4",
    "mine",
  ]);
  expect(global().providers[2]?.apiKey).toBe("key-2");
  // Both "1" and "mine" were stored as refused. Only "mine" becomes "idle", because listing its
  // models will check the key again, while "1" keeps the refusal and its message.
  expect(global().apiKeyValidationStatus).toMatchObject({
    "2": { status: "valid" },
    "1": { status: "invalid", message: "refused" },
    mine: { status: "idle" },
  });
  expect(document.documentElement.dataset.theme).toBe("light");
});

test("changes made together don't lose each other, and a failed write doesn't stop the next", async () => {
  const { core, host, store, global } = await openScriptedWindow({ preferences: { enableWebSearch: false } });
  // Both setters run before either write has ended. If each wrote back a whole preferences object,
  // the second could drop the theme or the stored web search setting.
  global().setTheme("light");
  global().setEnableDAGOrchestration(true);
  await settle();
  expect(store.preferences).toEqual({ enableWebSearch: false, theme: "light", enableDAGOrchestration: true });

  host.answer("store:merge", () => Promise.reject(new Error("unwritable")));
  const failed = core.savePreference("language", "de");
  await settle();
  // A failed write makes the promise resolve to false instead of rejecting, and the next write
  // must still get through.
  expect(await failed).toBe(false);
  host.answer("store:merge", (key: string, fields: object) => Object.assign(store[key] as object, fields));
  expect(await core.savePreference("language", "fr")).toBe(true);
  expect(store.preferences).toMatchObject({ enableWebSearch: false, theme: "light", language: "fr" });
});

test("the news of an older write doesn't undo a newer choice", async () => {
  const { core, host, global } = await openScriptedWindow();
  const { renderHook } = await import("@testing-library/react");
  const { unmount } = renderHook(() => core.useStoreSync());
  global().setEnableWebSearch(false);
  global().setTheme("light");
  // This news arrives while both writes are pending and doesn't mention the theme yet. Taking it
  // over as it is would undo "light".
  host.emit("store:changed", { key: "preferences", value: { enableWebSearch: false } });
  expect(global()).toMatchObject({ enableWebSearch: false, theme: "light" });
  await settle();
  // With no write pending any more, news from the host wins over what was chosen here, for both
  // fields.
  host.emit("store:changed", { key: "preferences", value: { enableWebSearch: true, theme: "dark" } });
  expect(global()).toMatchObject({ enableWebSearch: true, theme: "dark" });
  unmount();
});

test("a workspace mode that another window has chosen is announced and followed", async () => {
  const { core, host, global } = await openScriptedWindow();
  const { renderHook } = await import("@testing-library/react");
  const heard: unknown[] = [];
  core.connectCore.some({
    showTransientToast: (_kind, text) => heard.push(text),
    // The third item records the state at the time of the call: the store must already hold the
    // new mode when the switch runs.
    applyWorkspaceModeSwitch: (mode, before) => heard.push([mode, before, global().workspaceMode]),
  });
  const { unmount } = renderHook(() => core.useStoreSync());
  host.emit("store:changed", { key: "preferences", value: { workspaceMode: "studio" } });
  // The mode is repeated here beside a changed theme. It equals the current mode, so it must not
  // cause a second notice or switch.
  host.emit("store:changed", { key: "preferences", value: { workspaceMode: "studio", theme: "light" } });
  expect(heard).toEqual(["Workspace switched to Vantre Studio", ["studio", "code", "studio"]]);
  unmount();
});

test("the theme reaches the document and the window's frame once for each change", async () => {
  const { host, global } = await openScriptedWindow();
  host.answer("window:set-native-theme", () => {});
  expect(document.documentElement.dataset.theme).toBe("dark");
  global().toggleTheme();
  // The toggle has already gone from dark to light, so this call changes nothing and the frame
  // must be told only once.
  global().setTheme("light");
  expect(document.documentElement.dataset.theme).toBe("light");
  expect(host.sent.filter(([channel]) => channel === "window:set-native-theme")).toEqual([
    ["window:set-native-theme", "light"],
  ]);
});

test("widths of closed panes make room for new ones; those of open panes stay", async () => {
  const { core, global } = await openScriptedWindow();
  // There are 32 entries: "root", which is open, and "gone-1" to "gone-31", whose panes are
  // closed.
  core.useGlobalStore.setState({
    verticalTabRailWidthByPane: Object.fromEntries(
      Array.from({ length: 32 }, (_, index) => [index === 0 ? "root" : `gone-${index}`, 200]),
    ),
  });
  // A 33rd entry would exceed the limit, so one has to go. "root" is the oldest but open, so
  // "gone-1" is dropped. The width of 350 is cut to the given maximum of 300.
  global().setVerticalTabRailWidth("new", 350, { maxWidth: 300 });
  const widths = global().verticalTabRailWidthByPane;
  expect(Object.keys(widths)).toHaveLength(32);
  expect(widths).toMatchObject({ root: 200, new: 300 });
  expect(widths).not.toHaveProperty("gone-1");
});

test("what the system refuses is taken back", async () => {
  const { core, host, global } = await openScriptedWindow();
  host.answer("app-behavior:set-start-on-boot", () => false);
  global().setStartOnBoot(true);
  // The switch shows the new value at once and goes back only when the host's answer of false
  // arrives.
  expect(global().startOnBoot).toBe(true);
  await settle();
  expect(global().startOnBoot).toBe(false);
  host.answer("store:setServiceApiKey", () => Promise.reject(new Error("vault locked")));
  // Unlike the switch above, this action passes the failure on to its caller, and the flag must
  // not claim that a key is stored.
  await expect(global().setBraveSearchApiKey("key")).rejects.toThrow("vault locked");
  expect(core.useGlobalStore.getState().hasBraveSearchApiKey).toBe(false);
});

test("dictation keeps its shortcut and fields of other versions", async () => {
  const { store, global } = await openScriptedWindow({
    voiceConfig: { globalDictation: { enabled: false, shortcut: "F9" }, voice: "deep" },
  });
  // The two setters change different fields of the same nested object before anything is written.
  // Both changes must survive, and so must "voice", which neither of them touches.
  global().setGlobalDictationEnabled(true);
  global().setGlobalDictationShortcut("F10");
  await settle();
  expect(store.voiceConfig).toEqual({ globalDictation: { enabled: true, shortcut: "F10" }, voice: "deep" });
});

test("code-map settings are stored as fields of their own, and their write is counted", async () => {
  const { store, global } = await openScriptedWindow();
  // The state shows 250 as entered, but 100 is what gets stored. A naming model with an empty
  // model id is stored as null.
  global().setCodeMapSettings({ dailyLimitUsd: 250, namingModel: { provider_id: "1", model_id: "" } });
  expect(global().codeMapSettings.dailyLimitUsd).toBe(250);
  await settle();
  expect(store.preferences).toEqual({ codeMapDailyLimitUsd: 100, codeMapNamingModel: null });
  // The counter goes up when the write has ended, so it is read after settling.
  expect(global().codeMapSettingsSaved).toBe(1);
});

test("flags that windows share are written together and followed", async () => {
  const { core, global } = await openScriptedWindow();
  const { renderHook } = await import("@testing-library/react");
  const { unmount } = renderHook(() => core.useCrossWindowSync());
  global().setIsAddingModel({ a: true });
  await vi.advanceTimersByTimeAsync(30);
  // The second change comes 30 ms after the first and doesn't restart the wait: 20 ms later, at 50
  // ms, the flags are written. Only the latest value is stored, so "a" is gone.
  global().setIsAddingModel({ b: true });
  expect(localStorage.getItem("app:isAddingModel")).toBeNull();
  await vi.advanceTimersByTimeAsync(20);
  expect(localStorage.getItem("app:isAddingModel")).toBe('{"b":true}');

  // Browsers send storage events only to other windows, so the test has to dispatch them itself to
  // play the second window.
  const event = (newValue: string) => new StorageEvent("storage", { key: "app:isAddingModel", newValue });
  window.dispatchEvent(event('{"c":true}'));
  await vi.advanceTimersByTimeAsync(100);
  // Text that can't be parsed is ignored, and the flags from the last readable event stay.
  window.dispatchEvent(event("{broken"));
  await vi.advanceTimersByTimeAsync(100);
  expect(global().isAddingModel).toEqual({ c: true });
  unmount();
});

test("every diff view hears of a changed configuration, which is read once", async () => {
  const { core, host, store } = await openScriptedWindow({ diffConfig: { enableWrap: true } });
  const { act, renderHook } = await import("@testing-library/react");
  const views = [renderHook(core.useDiffConfig), renderHook(core.useDiffConfig)];
  await act(settle);
  // Two mounted views share a single read of the stored configuration.
  expect(host.sent.filter(([channel]) => channel === "store:get")).toHaveLength(1);
  // Only the changed field is passed. It is merged with the stored "enableWrap", and both views
  // get the result without reading again.
  await act(() => core.saveDiffConfig({ diffType: "split" }));
  const config = { enableWrap: true, diffType: "split" };
  expect(views.map(({ result }) => result.current)).toEqual([config, config]);
  expect(store.diffConfig).toEqual(config);
});
