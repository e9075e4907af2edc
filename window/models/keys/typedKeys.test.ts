// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ModelProvider } from "../../../contract";
import { openScriptedWindow } from "../../../tests/support/scriptedWindow";
// Prepared once, so that no test waits for it.
import "./typedKeys";

// With fake timers the tests step through the typing pause and the retry pauses to the
// millisecond, without really waiting.
beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  localStorage.clear();
});

/**
 * This provider is checked through `provider:discover-models`, while provider "1" goes through
 * `provider:list-models`. It starts without models, so the models it has after a check come from
 * the answer.
 */
const mine: ModelProvider = {
  id: "mine",
  name: "Mine",
  apiEndpoint: "https://mine.example",
  apiKey: "",
  models: [],
};

async function open() {
  const opened = await openScriptedWindow({ customProviders: [mine] });
  const { debouncedValidateApiKey } = await import("./typedKeys");
  const { revalidateStoredKeys } = await import("./storedKeys");
  return {
    ...opened,
    // The key is stored before the check is requested, because `debouncedValidateApiKey` reads the
    // stored key to decide between starting the timer and going straight to "idle".
    type: (providerId: string, key: string) => {
      opened.global().updateProviderApiKey(providerId, key);
      debouncedValidateApiKey(providerId);
    },
    state: (providerId: string) => opened.global().apiKeyValidationStatus[providerId],
    // `sent` holds pairs of channel and request; this gives the requests of one channel in the
    // order they were sent.
    callsOf: (channel: string) =>
      opened.host.sent.filter(([name]) => name === channel).map(([, request]) => request),
    revalidateStoredKeys,
  };
}

// Every keystroke restarts the pause of 1500 ms. After 1499 ms nothing has been sent; one more
// millisecond sends a single request with the last key, "sec".
test("a key is checked once its typing has paused, and only the newest check tells", async () => {
  const { host, type, state, callsOf } = await open();
  // Answers are held back here by their resolvers, so that a later request can be answered before
  // an earlier one.
  const answers: ((answer: object) => void)[] = [];
  host.answer("provider:list-models", () => new Promise((resolve) => answers.push(resolve)));
  for (const key of ["s", "se", "sec"]) type("1", key);
  await vi.advanceTimersByTimeAsync(1499);
  expect(callsOf("provider:list-models")).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect(callsOf("provider:list-models")).toMatchObject([{ provider: "Anthropic", apiKey: "sec" }]);
  expect(state("1")).toEqual({ status: "loading" });

  // The second check starts while the first is still open. Its success arrives first; the refusal
  // of "sec" comes afterwards and is dropped, since that check is no longer in `newest` and the
  // stored key is now "secret".
  type("1", "secret");
  await vi.advanceTimersByTimeAsync(1500);
  answers[1]({ ok: true });
  await vi.advanceTimersByTimeAsync(0);
  answers[0]({ ok: false, error: "Invalid key", isRefused: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(state("1")).toEqual({ status: "valid" });

  // An emptied key becomes "idle" at once and starts no timer, so the number of requests stays at
  // two.
  type("1", "");
  await vi.advanceTimersByTimeAsync(5000);
  expect(state("1")).toEqual({ status: "idle" });
  expect(callsOf("provider:list-models")).toHaveLength(2);
});

// In the third row the request succeeds but lists nothing, which proves nothing about the key: the
// state is "idle" with a hint, not "valid".
test.each([
  [{ ok: false, error: "Invalid key", isRefused: true }, [], { status: "invalid", message: "Invalid key" }],
  [{ ok: false, error: "Not Found", unsupported: true }, [], { status: "idle", detail: "Not Found" }],
  [{ ok: true }, [], { status: "idle", severity: "info" }],
  [{ ok: true }, [{ id: "a" }], { status: "valid" }],
])("the answer %j with the models %j tells of a provider's key", async (answer, models, expected) => {
  const { host, type, state, global } = await open();
  host.answer("provider:discover-models", () => ({ endpoint: mine.apiEndpoint, models, ...answer }));
  type("mine", "key");
  await vi.advanceTimersByTimeAsync(1500);
  expect(state("mine")).toMatchObject(expected);
  expect(global().providers.find(({ id }) => id === "mine")?.models).toHaveLength(models.length);
});

/**
 * Without `isRefused` or `unsupported`, `verdictOf` takes a failure for an outage.
 */
const LATE = { ok: false, error: "connect ECONNREFUSED 127.0.0.1:1" };
const REFUSED = { ok: false, error: "Invalid key", isRefused: true };

test("only a refusal makes a key invalid; after an outage it's checked again by itself", async () => {
  const { host, global, state, type, store } = await open();
  const { hasUsableProvider } = await import("../../catalogue");
  const canWork = () => hasUsableProvider(global().providers, global().apiKeyValidationStatus, false);
  host.answer("provider:list-models", () => LATE);
  // An unchecked key can't be used yet. The outage then makes it usable, because its state carries
  // `isOutage`, and nothing is written to the stored states.
  type("1", "new");
  expect(canWork()).toBe(false);
  await vi.advanceTimersByTimeAsync(1500);
  expect(state("1")).toMatchObject({ status: "idle", severity: "info" });
  expect(state("1").message).toContain("Nothing answers at localhost:1.");
  expect(canWork()).toBe(true);
  expect(store.apiKeyValidationStatus).toBeUndefined();

  // The first retry comes 15,000 ms after the failure. Its success also ends the retries.
  host.answer("provider:list-models", () => ({ ok: true }));
  await vi.advanceTimersByTimeAsync(15_000);
  expect(state("1")).toEqual({ status: "valid" });

  // A key that was valid before an outage stays valid and gets a hint. The failure puts the
  // provider on the waiting list again, so the "online" event below checks it at once instead of
  // after the pause.
  host.answer("provider:list-models", () => LATE);
  const { validateApiKey } = await import("./typedKeys");
  await validateApiKey("1");
  expect(state("1")).toMatchObject({ status: "valid", severity: "info" });
  host.answer("provider:list-models", () => REFUSED);
  window.dispatchEvent(new Event("online"));
  await vi.advanceTimersByTimeAsync(0);
  expect(state("1")).toEqual({ status: "invalid", message: "Invalid key" });
  expect(store.apiKeyValidationStatus).toMatchObject({ "1": { valid: false } });
});

test("stored keys are checked without spoiling what was typed meanwhile or found good before", async () => {
  const { host, global, state, callsOf, revalidateStoredKeys } = await open();
  // "1" is skipped as valid and "8" is checked despite its earlier refusal, so with "2" and "9"
  // three requests go out.
  global().setProviderApiKeys({ "1": "good", "2": "old", "8": "kept from an outage", "9": "wrong" });
  global().updateApiKeyValidationStatus("1", { status: "valid" });
  global().updateApiKeyValidationStatus("8", { status: "invalid" });
  host.answer("provider:list-models", ({ apiKey }: { apiKey: string }) =>
    apiKey === "wrong" ? REFUSED : { ok: true },
  );
  revalidateStoredKeys();
  // The request for "2" has already left with "old". Its good answer no longer matches the stored
  // key and must not mark "new" as valid.
  global().updateProviderApiKey("2", "new");
  await vi.advanceTimersByTimeAsync(0);
  expect(callsOf("provider:list-models")).toHaveLength(3);
  const ids = ["1", "2", "8", "9"];
  expect(ids.map((id) => state(id).status)).toEqual(["valid", "idle", "valid", "invalid"]);
});
