// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import type { ModelProvider, ProviderModel } from "../../../contract";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";
// Prepared once, so that no test waits for it.
import "./refreshStaleProviders";

/**
 * The same span as the age at which a list counts as stale, so the last test can probe the exact
 * limit.
 */
const DAY = 24 * 60 * 60 * 1000;

/**
 * A discovered model unless `more` says otherwise. The id is derived from the name, so a test can
 * tell a kept id from a random new one.
 */
const model = (name: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  id: `id of ${name}`,
  name,
  isManual: false,
  ...more,
});
const gateway = (id: string, more: Partial<ModelProvider> = {}): ModelProvider => ({
  id,
  name: id,
  apiEndpoint: `https://${id}.example`,
  apiKey: "",
  models: [],
  ...more,
});

beforeEach(() => localStorage.clear());

/** A window whose host lists these models wherever it's asked, once `release` lets it. */
async function open(customProviders: ModelProvider[], listed: object[] = [{ id: "new" }]) {
  const opened = await openScriptedWindow({ customProviders });
  // One resolver for each request that the host has received and not yet answered, oldest first.
  const waiting: (() => void)[] = [];
  // Answers with "/v1" added to the requested address, so that a test can see whether the address
  // that worked was stored.
  opened.host.answer("provider:discover-models", async ({ endpoint }: { endpoint: string }) => {
    await new Promise<void>((resolve) => waiting.push(resolve));
    return { ok: true, endpoint: `${endpoint}/v1`, models: listed };
  });
  const asked = () => opened.host.sent.filter(([channel]) => channel === "provider:discover-models").length;
  const release = () =>
    vi.waitFor(() => {
      // Retried until a request has arrived, so `release` may be called before the window has sent
      // one. It lets through just the oldest.
      expect(waiting).not.toEqual([]);
      waiting.shift()?.();
    });
  const { refreshProviderModels } = await import("./refreshProviderModels");
  const { storeModelRefreshResults } = await import("./applyModelRefreshResults");
  const { startBootModelRefresh } = await import("./refreshStaleProviders");
  // Looks the provider up anew on each call, as the store replaces provider objects when they
  // change.
  const mine = () => opened.global().providers.find(({ id }) => id === "mine") as ModelProvider;
  return {
    ...opened,
    asked,
    release,
    mine,
    refreshProviderModels,
    storeModelRefreshResults,
    startBootModelRefresh,
  };
}

// Three known models are called "kept", and only the one that isn't manual may pass its id and
// settings to the listed one. The manual ones stand before and after it, so neither the first nor
// the last match would do.
test("a refresh keeps ids, the user's own models and settings, and the address that answered", async () => {
  const known = [
    model("kept", { id: "renamed", isManual: true }),
    model("gone"),
    model("kept", { max_tokens: 5000, input_cpm: 1 }),
    model("own", { isManual: true }),
    model("", { id: "being filled in" }),
    model("kept", { id: "being typed", isManual: true, max_tokens: 1 }),
  ];
  // Listed with "new-10" before "new-9", which shows that the result is sorted and that 9 comes
  // before 10.
  const listed = [{ id: "new-10" }, { id: "new-9" }, { id: "kept", max_tokens: 9000, input_cpm: 2 }];
  const window = await open([gateway("mine", { models: known })], listed);
  // Both calls start before the host answers, so they share one request, and a single `release`
  // settles both.
  const [first, second] = [
    window.refreshProviderModels(window.mine()),
    window.refreshProviderModels(window.mine()),
  ];
  await window.release();
  const result = await first;
  expect(await second).toEqual(result);
  expect(window.asked()).toBe(1);

  expect(window.storeModelRefreshResults(new Map([["mine", result as NonNullable<typeof result>]]), 7)).toBe(
    true,
  );
  // The user's max_tokens of 5000 outlasts the listed 9000, while the price follows the server
  // from 1 to 2. The array has to match in length as well, which proves that "gone" has left. The
  // nameless model stays although it isn't marked as manual.
  expect(window.mine()).toMatchObject({
    apiEndpoint: "https://mine.example/v1",
    modelsRefreshedAt: 7,
    models: [
      { name: "kept", id: "id of kept", max_tokens: 5000, input_cpm: 2 },
      { name: "new-9" },
      { name: "new-10" },
      { id: "renamed" },
      { name: "own" },
      { id: "being filled in" },
      { id: "being typed" },
    ],
  });
});

// The server lists both models throughout, so only what the window remembers of the removal can
// keep "embedding" away.
test("a model that the user has removed stays away, until they add it again", async () => {
  const known = [model("chat"), model("embedding")];
  const window = await open([gateway("mine", { models: known })], [{ id: "chat" }, { id: "embedding" }]);
  const { addModel, deleteModel } = await import("../settings/providerActions");
  const refresh = async () => {
    const asked = window.refreshProviderModels(window.mine());
    await window.release();
    window.storeModelRefreshResults(new Map([["mine", (await asked) as NonNullable<Awaited<typeof asked>>]]));
    return window.mine().models.map(({ name }) => name);
  };
  deleteModel("mine", "id of embedding");
  expect(await refresh()).toEqual(["chat"]);
  addModel(window.mine());
  const added = window.mine().models.at(-1) as ProviderModel;
  // The added model starts as an entry of its own and gets its name here; that name lifts the
  // earlier removal.
  window.global().updateModelOnProvider("mine", added.id, { name: "embedding" });
  expect(await refresh()).toEqual(["chat", "embedding"]);
});

test("what was asked with another address counts no more, and doesn't bring that address back", async () => {
  const window = await open([gateway("mine", { models: [model("kept")] })]);
  const refresh = window.refreshProviderModels(window.mine());
  await window.release();
  const result = await refresh;
  // The result's key still holds the old address, so it no longer matches and nothing is written,
  // neither "new" nor the old address with "/v1".
  window.global().updateProviderFields("mine", { apiEndpoint: "https://elsewhere.example" });
  expect(window.storeModelRefreshResults(new Map([["mine", result as NonNullable<typeof result>]]))).toBe(
    false,
  );
  expect(window.mine()).toMatchObject({
    apiEndpoint: "https://elsewhere.example",
    models: [{ name: "kept" }],
  });
});

test("a start refreshes the lists that are a day old, three at a time", async () => {
  const now = Date.now();
  // Exactly a day old already counts as stale, whereas the list that is one second younger
  // doesn't.
  const stale = ["a", "b", "c", "d"].map((id) => gateway(id, { modelsRefreshedAt: now - DAY }));
  const fresh = gateway("mine", { modelsRefreshedAt: now - DAY + 1000 });
  const window = await open([...stale, fresh]);
  window.startBootModelRefresh(now);
  // The second start must do nothing, or the count of requests below would be higher.
  window.startBootModelRefresh(now);
  await vi.waitFor(() => expect(window.asked()).toBe(3));
  // The fourth request is sent only after an earlier one has been answered, so the last `release`
  // waits for it to arrive.
  for (const _ of stale) await window.release();
  await vi.waitFor(() => {
    const refreshed = window
      .global()
      .providers.filter(({ models }) => models.some(({ name }) => name === "new"));
    expect(refreshed.map(({ id }) => id)).toEqual(["a", "b", "c", "d"]);
  });
  // Four stale providers make four requests: none for the fresh one and none from the second
  // start.
  expect(window.asked()).toBe(4);
});
