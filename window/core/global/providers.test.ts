// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ModelProvider, ProviderModel } from "../../../contract";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";

// The store delays some of its writes, so the tests move the clock themselves.
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // The initial state also reads local storage, so leftovers would reach the next test.
  localStorage.clear();
});
/**
 * Even with 0 ms this lets pending promises finish, which is enough for writes that aren't
 * delayed.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

const model = (id: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  id,
  name: `model-${id}`,
  max_tokens: 100_000,
  max_completion_tokens: 10_000,
  ...more,
});
/**
 * Model "b" has an address of its own, which the test of changed addresses relies on.
 */
const mine = (more: Partial<ModelProvider> = {}): ModelProvider => ({
  id: "mine",
  name: "Mine",
  apiEndpoint: "https://mine.example/v1",
  apiKey: "",
  models: [model("a"), model("b", { apiEndpoint: "https://other.example" })],
  ...more,
});
/**
 * Called without models, it looks like a local server that isn't running.
 */
const localServer = (...models: ProviderModel[]): ModelProvider => ({
  id: "4",
  name: "Local",
  apiEndpoint: "http://localhost:8080/v1/",
  apiKey: "",
  isPredefined: true,
  isLocal: true,
  models,
});

test("a loaded list keeps what the user has set, and the providers that it lacks", async () => {
  const { global, store, vault } = await openScriptedWindow({
    customProviders: [mine()],
    providerApiKeys: { mine: "key", "1": "old" },
  });
  // Kept before the removal, to prove below that the loaded list doesn't bring the provider back.
  const anthropic = global().providers.find(({ id }) => id === "1") as ModelProvider;
  global().removeProvider("1");
  // The entry for "mine" carries another name and a blank key, neither of which may replace what
  // the user has set. Its model limit is new data and should be taken.
  global().setProviders([
    { ...mine({ name: "Found", models: [model("a", { name: "found", max_tokens: 5 })] }), apiKey: " " },
    { ...mine({ id: "second", name: "Second" }), apiKey: "second-key" },
  ]);
  const { providers } = global();
  // The names and the key are the user's, while `max_tokens` has gone from 100,000 to the loaded
  // 5.
  expect(providers[0]).toMatchObject({
    name: "Mine",
    apiKey: "key",
    models: [{ name: "model-a", max_tokens: 5 }],
  });
  // "vantre" and "4" weren't in the loaded list and must still be there.
  expect(providers.map(({ id }) => id)).toEqual(expect.arrayContaining(["mine", "second", "vantre", "4"]));
  expect(providers).not.toContainEqual(anthropic);
  await settle(300);
  // The key "old" is gone from the vault together with its provider "1".
  expect(vault).toEqual({ mine: "key", second: "second-key" });
  expect(store.customProviders).toMatchObject([{ id: "mine" }, { id: "second" }]);
  // Covers "second-key" too. The field name `apiKey` wouldn't match, because of its capital K.
  expect(JSON.stringify(store.customProviders)).not.toContain("key");
});

test("custom providers are written when the changes pause, every two seconds while they go on, and at the end", async () => {
  const { host, global } = await openScriptedWindow();
  const writes = () => host.sent.filter(([channel]) => channel === "providers:change").length;
  // Twenty changes, 250 ms apart, take five seconds. The gaps are too short to count as a pause,
  // so the only writes are those after about two and four seconds.
  for (let change = 0; change < 20; change++) {
    global().addProvider(mine({ id: `p${change}` }));
    await settle(250);
  }
  expect(writes()).toBe(2);
  // Now the changes have paused, which brings the third write with the remaining providers.
  await settle(300);
  expect(writes()).toBe(3);
  global().removeProvider("p1");
  // Closing the window must write the removal at once, without waiting for the pause.
  window.dispatchEvent(new Event("beforeunload"));
  expect(writes()).toBe(4);
  // The write at closing has also settled the delayed one, so no fifth follows.
  await settle(300);
  expect(writes()).toBe(4);
});

test("a provider's new address moves the models that used the old one", async () => {
  const { global } = await openScriptedWindow({ customProviders: [mine()] });
  // The field is often emptied before another address goes in.
  for (const apiEndpoint of ["https://next.example", "", "https://new.example"])
    global().updateProviderFields("mine", { apiEndpoint });
  // Custom providers come after the predefined ones, so the last one is "mine". Its model "a"
  // follows the provider through all three addresses, including the empty one, while "b" keeps its
  // own.
  const models = global().providers.at(-1)?.models;
  expect(models?.map(({ apiEndpoint }) => apiEndpoint)).toEqual([
    "https://new.example",
    "https://other.example",
  ]);
  // A blank name is replaced by a numbered one. "Mine" is already there, so the number is 2.
  global().addProvider(mine({ id: "x", name: " " }));
  expect(global().providers.at(-1)?.name).toBe("Custom Provider 2");
});

test("requests that run get a new budget once the typing has paused", async () => {
  const { core, host, global } = await openScriptedWindow({ customProviders: [mine()] });
  host.answer("llm:update-model-budget", () => {});
  const request = (requestId: string, model_id: string) => ({
    requestId,
    sessionId: "chat",
    preset: { provider_id: "mine", model_id },
  });
  // Supplies two running requests, "r1" with model "a" and "r2" with "b". Only the first uses the
  // model that is changed below.
  core.connectCore.some({ liveModelRequests: () => [request("r1", "a"), request("r2", "b")] });
  global().updateModelOnProvider("mine", "a", { max_completion_tokens: 2000 });
  // Shorter than the pause that is waited for, so the value 2000 must not be sent.
  await settle(300);
  global().updateModelOnProvider("mine", "a", { max_completion_tokens: 20_000 });
  // The temperature isn't part of the budget and must not cause a message of its own.
  global().updateModelOnProvider("mine", "a", { temperature: 1 });
  await settle(400);
  // One message with the last value, 20,000. "r2" gets none, since its model hasn't changed.
  expect(host.sent.filter(([channel]) => channel === "llm:update-model-budget")).toEqual([
    ["llm:update-model-budget", "r1", { max_tokens: 100_000, max_completion_tokens: 20_000 }],
  ]);
});

test("a key that another window has stored meanwhile stays in the vault", async () => {
  const { global, vault } = await openScriptedWindow({ providerApiKeys: { "1": "a", "2": "b" } });
  vault["2"] = "";
  global().setProviderApiKeys({ "3": "c" });
  await settle();
  expect(vault).toEqual({ "1": "a", "3": "c" });
});

test("keys that a damaged vault refused go to the new one that another window begins", async () => {
  const { core, global, vault, host } = await openScriptedWindow();
  const { unmount } = renderHook(() => core.useStoreSync());
  // From here on the vault refuses every key, so the new one exists in this window only.
  host.answer("store:setApiKey", () => Promise.reject(new Error("damaged")));
  global().updateProviderApiKey("1", "mine");
  await settle();
  expect(global().keysNotKept).toContain("damaged");
  // The vault works again, and the key "theirs" is put into it as if by another window.
  host.answer("store:setApiKey", (id: string, key: string) => {
    vault[id] = key;
  });
  vault["2"] = "theirs";
  // The event has no value, because the keys aren't sent with it. The window has to read the vault
  // itself.
  host.emit("store:changed", { key: "providerApiKeys", value: undefined });
  await settle();
  // The vault and the state must agree: the refused key has been stored after all, and the other
  // window's key has been taken over.
  expect([vault, global().providerApiKeys]).toEqual(Array(2).fill({ "1": "mine", "2": "theirs" }));
  expect(global().keysNotKept).toBeNull();
  unmount();
});

test("only verdicts are stored, each by itself, and news of them changes nothing else", async () => {
  const { core, host, store, global } = await openScriptedWindow();
  const { unmount } = renderHook(() => core.useStoreSync());
  global().updateApiKeyValidationStatus("1", { status: "invalid", message: "refused" });
  global().updateApiKeyValidationStatus("2", { status: "loading" });
  await settle();
  const verdicts = store.apiKeyValidationStatus as object;
  // An invalid status is stored as `valid: false` with its message. Provider "2" is missing, since
  // "loading" is not a verdict.
  expect(verdicts).toEqual({
    "1": { valid: false, checkedAt: expect.any(String), errorMessage: "refused" },
  });
  const tell = (value: object) => host.emit("store:changed", { key: "apiKeyValidationStatus", value });
  // Provider "1" is being checked again while its old verdict is still stored. The news about "9"
  // must not end that check.
  global().updateApiKeyValidationStatus("1", { status: "loading" });
  tell({ ...verdicts, "9": { valid: true } });
  expect(global().apiKeyValidationStatus).toEqual({
    "1": { status: "loading" },
    "2": { status: "loading" },
    "9": { status: "valid" },
  });
  // The verdict on "9" is no longer in the stored value, so its status goes back to idle and
  // doesn't stay valid.
  tell(verdicts);
  expect(global().apiKeyValidationStatus["9"]).toEqual({ status: "idle" });
  unmount();
});

test("a refusal that another window has met stays until the provider itself is checked again", async () => {
  const stored = { mine: { valid: false, errorMessage: "refused" } };
  const { store, global } = await openScriptedWindow({
    customProviders: [mine()],
    apiKeyValidationStatus: stored,
  });
  // Neither a verdict on "1" nor a new key for "2" concerns "mine", so its stored refusal must
  // survive both writes.
  global().updateApiKeyValidationStatus("1", { status: "valid" });
  global().updateProviderApiKey("2", "key");
  await settle();
  expect(store.apiKeyValidationStatus).toMatchObject({ ...stored, "1": { valid: true } });
  // Resetting the provider's own status does clear the refusal, which is stored as null.
  global().updateApiKeyValidationStatus("mine", { status: "idle" });
  await settle();
  expect(store.apiKeyValidationStatus).toMatchObject({ mine: null });
});

test("another window's providers are taken over with this window's keys", async () => {
  // The key for "new" is there before any provider has that id. It must be attached when the
  // provider arrives.
  const { core, host, global } = await openScriptedWindow({
    customProviders: [mine()],
    providerApiKeys: { new: "key" },
  });
  const { unmount } = renderHook(() => core.useStoreSync());
  host.emit("store:changed", { key: "customProviders", value: [mine({ id: "new" })] });
  // Eight predefined providers and the new one. "Mine" is gone, as the received list replaces the
  // custom providers.
  expect(global().providers).toHaveLength(9);
  expect(global().providers.at(-1)).toMatchObject({ id: "new", apiKey: "key" });
  // An undefined value means that no custom providers are stored, which leaves the eight
  // predefined ones.
  host.emit("store:changed", { key: "customProviders", value: undefined });
  expect(global().providers).toHaveLength(8);
  unmount();
});

test("what another window has taken back on the local server doesn't return", async () => {
  // The stored local server has a model that was added by hand, so there is an entry that could
  // wrongly return.
  const { core, host, store, global } = await openScriptedWindow({
    customProviders: [localServer(model("own", { isManual: true })), mine()],
  });
  const { unmount } = renderHook(() => core.useStoreSync());
  store.customProviders = [mine()];
  host.emit("store:changed", { key: "customProviders", value: store.customProviders });
  // An unrelated edit makes this window write its own list. A local entry left over from before
  // would show up in the store here.
  global().updateProviderFields("mine", { name: "Changed" });
  await settle(300);
  expect(store.customProviders).toMatchObject([{ id: "mine", name: "Changed" }]);
  unmount();
});

test("settings are read from the host's store once it is in use", async () => {
  const { core, host, store, vault, global } = await openScriptedWindow();
  // Filled after the window was opened, so the initial state knows none of this and hydration has
  // to read it.
  Object.assign(store, {
    selectedModelPreset: { providerId: "1", modelId: "1l", reasoningEffort: "max" },
    selectedMergeModelPreset: { providerId: "gone", modelId: "vantre-x" },
    selectedSubagentModelPreset: { providerId: "2", modelId: "2b", reasoningEffort: "none" },
    uiState: { expandedProviders: ["1"] },
    companionConfig: { enabled: true },
    // chosen in another window while this one was loading
    preferences: { language: "de" },
  });
  vault["1"] = "key";
  const { result, unmount } = renderHook(() => core.useStoreHydration());
  // The first render comes before the host has answered.
  expect(result.current.isHydrated).toBe(false);
  await vi.waitFor(() => expect(result.current).toEqual({ isHydrated: true, useHostStore: true }));
  expect(global()).toMatchObject({
    defaultMainModelPreset: { model: "claude-opus-4-6", reasoning_effort: "max" },
    selectedMergeModelPreset: { provider: "gone", model: "x" },
    subagentModelPreset: { model: "gpt-5.1", reasoning_effort: "none" },
    expandedProviders: { "1": true },
    companionConfig: { enabled: true },
    providerApiKeys: { "1": "key" },
  });
  // Nothing is stored for these models, so the two defaults are used.
  expect(global().orchestrationModels).toHaveLength(2);
  await vi.waitFor(() => expect(document.documentElement.lang).toBe("de"));
  unmount();

  // Empties the log, so that the check below sees only the calls of the second hook.
  host.sent.length = 0;
  // The host's store counts as in use from version 1, so with 0 the hook must finish without
  // reading any settings.
  host.answer("store:getMigrationVersion", () => 0);
  const old = renderHook(() => core.useStoreHydration());
  await vi.waitFor(() => expect(old.result.current).toEqual({ isHydrated: true, useHostStore: false }));
  expect(host.sent).toEqual([["store:getMigrationVersion"]]);
  old.unmount();
});

test("a chosen local model is there again when its server is", async () => {
  const { core, store, global } = await openScriptedWindow();
  const choice = { providerId: "4", modelId: "local-1" };
  Object.assign(store, { selectedModelPreset: choice, selectedSubagentModelPreset: choice });
  const { hydrateSettingsStore } = await import("./hydration/hydrateSettingsStore");
  await hydrateSettingsStore();
  // A cloud provider now has a key, but its models must not take the place of the local choice.
  global().updateProviderApiKey("1", "cloud-key");
  expect(core.getActiveMainPreset()).toBeNull();
  global().setProviders([localServer()]);
  // The chosen model is second in the list, so simply taking the first would fail the test.
  global().setProviders([localServer(model("local-0"), model("local-1"))]);
  expect(core.getActiveMainPreset()).toMatchObject({ model_id: "local-1", model: "model-local-1" });
  expect(global().subagentModelPreset).toMatchObject({ model: "model-local-1" });
  await settle();
  expect(store.selectedModelPreset).toMatchObject(choice);
});

test("the default models are loaded even if the host can't read its keys", async () => {
  const choice = { provider_id: "mine", model_id: "a" };
  const { host, store, global } = await openScriptedWindow({ customProviders: [mine()] });
  Object.assign(store, { selectedModelPreset: choice, selectedSubagentModelPreset: choice });
  // The first refusal counts as having no search key. The second ends the hydration, but the
  // models have been applied before it.
  for (const channel of ["store:hasServiceApiKey", "store:getAllApiKeys"])
    host.answer(channel, () => {
      throw new Error("The keys can't be read");
    });
  const { hydrateSettingsStore } = await import("./hydration/hydrateSettingsStore");
  await hydrateSettingsStore();
  expect(global().defaultMainModelPreset).toMatchObject({ model_id: "a" });
  expect(global().subagentModelPreset).toMatchObject({ model_id: "a" });
});

test("a model that vanished is replaced for chats, but not as the user's helper", async () => {
  const { store, global } = await openScriptedWindow({
    customProviders: [mine()],
    providerApiKeys: { "2": "key" },
  });
  const { keepStoredChoice } = await import("./hydration/storedPresets");
  const preset = keepStoredChoice({ provider_id: "mine", model_id: "a" }, global().providers);
  global().setDefaultMainModelPreset(preset);
  global().setSelectedMergeModelPreset(preset);
  // Provider "mine" still exists but has lost the chosen model "a". This separates a vanished
  // model from a vanished provider.
  global().applyProvidersFromSync(
    global().providers.map((provider) =>
      provider.id === "mine" ? mine({ models: [model("b")] }) : provider,
    ),
  );
  await settle();
  // `reconcilePresets` keeps a helper whose provider still exists and isn't a Vantre one, even
  // though it had found a fallback.
  expect(global().selectedMergeModelPreset).toMatchObject({ model_id: "a" });
  // The model for chats moves to provider "2", which has a key, and the replacement is stored as
  // well.
  expect(store.selectedModelPreset).toEqual({ providerId: "2", modelId: "2b", reasoningEffort: "high" });
  // Without this key there is no fallback left, so both the state and the store end up with null.
  global().removeProviderApiKey("2");
  await settle();
  expect([global().defaultMainModelPreset, store.selectedModelPreset]).toEqual([null, null]);
});

test("a helper model stays with the project that it was chosen in", async () => {
  const { core, host, store, global } = await openScriptedWindow({ customProviders: [mine()] });
  const { keepStoredChoice } = await import("./hydration/storedPresets");
  for (const channel of ["on-merge-model-update", "window:save-project", "project:getGitStatus"])
    host.answer(channel, () => {});
  const stored: unknown[] = [];
  // The other project is opened during the save itself, which is the moment that
  // `persistMergeModelPreset` checks for afterwards.
  host.answer("project:set-merge-model", async (...args: unknown[]) => {
    stored.push(args);
    core.getProjectStoreState()?.setCurrentPath("/b");
  });
  // Opens project "/a", so that the helper model is chosen while a project is there to store it
  // with.
  const { unmount } = renderHook(() => core.useCurrentProjectPath(), {
    wrapper: ({ children }) => core.ProjectProvider({ projectPath: "/a", children }),
  });
  global().setSelectedMergeModelPreset(
    keepStoredChoice({ provider_id: "mine", model_id: "a" }, global().providers),
  );
  await settle();
  // The path was fixed when the save began, so the choice goes to "/a" and not to "/b".
  expect(stored).toEqual([["/a", { provider_id: "mine", model_id: "a" }]]);
  // The project has changed by the time its save returns, so the default for other projects isn't
  // written.
  expect(store.selectedMergeModelPreset).toBeUndefined();
  unmount();
});
