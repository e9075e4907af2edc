/*
 * Checks how presets are chosen, built, repaired and named, mostly against the predefined
 * providers. The helpers derive provider lists from that catalogue: withKeys makes chosen
 * providers usable, and local also fills the local server with models. They copy what they change,
 * so tests don't affect each other. Many expected names depend on the catalogue's order, prices
 * and ratings, so editing it can change these results.
 */
import { expect, test } from "vitest";
import type { ModelPreset, ModelProvider, ProviderModel } from "../../../contract";
import type { ApiKeyValidationState } from "../keyValidation";
import { PREDEFINED_PROVIDERS } from "../predefined";
import {
  buildPreset,
  getCondensedDisplayName,
  getDisplayName,
  isProviderValid,
  resolveEffectiveMainPreset,
  resolveMainFromDefaultAndComputed,
  selectDefaultMergeModel,
  selectDefaultModel,
  toPreset,
  validateOrFallback,
  withLowestReasoningEffort,
} from ".";

/**
 * Keeps the catalogue's order, which some tests rely on when they pick providers by position.
 */
const withKeys = (...ids: string[]): ModelProvider[] =>
  PREDEFINED_PROVIDERS.map((provider) =>
    ids.includes(provider.id) ? { ...provider, apiKey: "key" } : provider,
  );
/**
 * Ids are made from names, so "b" gets "id-b". The address differs from the provider's own, which
 * shows which of the two was used.
 */
const serving = (provider: ModelProvider, ...names: string[]): ModelProvider => ({
  ...provider,
  models: names.map((name) => ({ id: `id-${name}`, name, apiEndpoint: "http://localhost:1234/v1" })),
});
/**
 * Provider "1" always has a key, so an online model is within reach whenever a test expects none
 * to be taken. Without names, the local server lists no models.
 */
const local = (...names: string[]): ModelProvider[] =>
  withKeys("1").map((provider) => (provider.id === "4" ? serving(provider, ...names) : provider));
const installed = "/data/local-models/qwen3/qwen3-Q4.gguf";
/**
 * The id "old" matches none that serving makes, so such a preset can be found again only by its
 * names.
 */
const onLocal = (model: string) =>
  ({
    provider_id: "4",
    model_id: "old",
    name: `Local ${model}`,
    provider: "Local",
    model,
    apiEndpoint: "x",
  }) as ModelPreset;

// A hosted model wins even if another provider has a key, and the tier "LARGE" leads to
// vantre-xlarge. Without the hosted service, the scores decide between providers "1" and "2".
test.each([
  [[], undefined, null],
  [["vantre", "1"], "MEDIUM", "vantre-medium"],
  [["vantre", "1"], "LARGE", "vantre-xlarge"],
  [["vantre"], undefined, "vantre-xlarge"],
  [["1", "2"], undefined, "gpt-5.1"],
  [["8"], undefined, "qwen-3-235b-a22b-instruct-2507"],
])("with keys for %j and the tier %s, chats run on %s", (ids, tier, name) => {
  expect(selectDefaultModel(withKeys(...ids), {}, tier).preset?.model ?? null).toBe(name);
});

test.each([
  [[], null],
  [["vantre", "2"], "vantre-small"],
  [["1", "2"], "gpt-5-nano"],
  [["1"], "claude-opus-4-6"],
])("with keys for %j, side work runs on %s with little thought", (ids, name) => {
  const { preset } = selectDefaultMergeModel(withKeys(...ids), {});
  // Both sides become null when no model is expected, so the first row passes through the same
  // comparison.
  expect(preset && [preset.model, preset.reasoning_effort]).toEqual(name && [name, "low"]);
});

test("a verdict outweighs a key, and a local server needs a model", () => {
  // Takes the second provider by position, as index 7 further down takes the local one. Reordering
  // the catalogue would break both.
  const [, anthropic] = withKeys("1") as [ModelProvider, ModelProvider];
  const status = (state: ApiKeyValidationState["status"]) =>
    isProviderValid({ "1": { status: state } }, anthropic);
  // The provider has a key in all three cases, so only the verdict makes a difference. A check
  // that is still loading doesn't rule it out.
  expect([status("valid"), status("invalid"), status("loading")]).toEqual([true, false, true]);
  expect([local()[7], local("a")[7]].map((server) => isProviderValid({}, server as ModelProvider))).toEqual([
    false,
    true,
  ]);
});

test("what ran on the user's machine never goes to a service in its place", () => {
  // The local server lists nothing here while provider "1" has a key, so a lost locality check
  // would show up as an online model.
  const preset = onLocal("gone");
  expect(validateOrFallback(preset, local(), {}).preset).toBeNull();
  expect(resolveMainFromDefaultAndComputed(preset, local(), {})).toBeNull();
  expect(resolveEffectiveMainPreset(preset, local(), {})).toMatchObject({
    effectivePreset: null,
    intendedPreset: preset,
    isUnavailable: true,
    unavailabilityReason: "model_not_found",
  });
});

test("a model of the local provider is asked at its own server", () => {
  const [server] = local("mine").filter(({ id }) => id === "4");
  // Gives the provider another address, so the result can only have come from the model.
  const atOther = { ...server, apiEndpoint: "http://localhost:5000" };
  expect(buildPreset(atOther, server.models[0]).apiEndpoint).toBe("http://localhost:1234/v1");
});

test("a local model is found again under a new id, or waits for its engine", () => {
  // The id "old" fails, but the name "b" leads to "id-b". Finding the same model again isn't a
  // fallback, hence usedFallback is false.
  expect(validateOrFallback(onLocal("b"), local("a", "b"), {})).toMatchObject({
    preset: { model_id: "id-b", apiEndpoint: "http://localhost:1234/v1" },
    usedFallback: false,
  });
  // Restored before its server was there, a choice has the id in place of the name.
  const restored = { ...onLocal("id-b"), model_id: "id-b" };
  expect(resolveEffectiveMainPreset(restored, local("a", "b"), {}).effectivePreset?.model).toBe("b");
  // Neither the id nor the model field leads anywhere now; only the display name still points to
  // "b".
  const named = { ...onLocal("id-gone"), model_id: "id-gone", displayName: "Local b" };
  expect(resolveEffectiveMainPreset(named, local("a", "b"), {}).effectivePreset?.model_id).toBe("id-b");
  const waiting = onLocal(installed);
  // The server lists no models, so the preset waits even though the engine reports "ready". The
  // reason depends on whether the engine holds this model or another.
  const reason = (modelId: string) =>
    validateOrFallback(waiting, local(), {}, "main", null, { localEngine: { modelId, status: "ready" } })
      .reason;
  expect([reason("qwen3"), reason("other")]).toEqual(["local_engine_starting", "local_engine_stopped"]);
  // A list of installed models that lacks this one turns waiting into "uninstalled".
  expect(resolveEffectiveMainPreset(waiting, local(), {}, { installed: [] }).unavailabilityReason).toBe(
    "local_model_uninstalled",
  );
  // Compares by identity: a waiting preset is handed back as the same object, not rebuilt.
  expect(resolveEffectiveMainPreset(waiting, local(), {}).effectivePreset).toBe(waiting);
  // No other model goes on with the chat unasked.
  expect(resolveEffectiveMainPreset(onLocal("mine"), local("other"), {})).toMatchObject({
    effectivePreset: null,
    intendedPreset: { model: "mine" },
    isUnavailable: true,
  });
});

test("a saved model that can't be used tells why", () => {
  const providers = withKeys("1", "2");
  const reasonOf = (provider_id: string, model_id: string) =>
    validateOrFallback({ provider_id, model_id }, providers, { "2": { status: "invalid" } }).reason;
  // The first selection is usable and so has no reason. The last one names a listed model whose
  // provider has a key, but the "invalid" verdict outweighs it.
  expect([reasonOf("1", "1l"), reasonOf("1", "none"), reasonOf("2", "2b")]).toEqual([
    undefined,
    "model_not_found",
    "api_key_removed",
  ]);
  // Everything but the provider's id is intact, so the result shows that the id decides.
  const gone = {
    ...(toPreset({ provider_id: "1", model_id: "1l" }, providers) as ModelPreset),
    provider_id: "x",
  };
  expect(validateOrFallback(gone, providers, {}).reason).toBe("provider_not_found");
  expect(validateOrFallback(null, [], {})).toEqual({
    preset: null,
    usedFallback: true,
    reason: "no_saved_selection",
  });
});

test("a model that can't chat is replaced as helper, with the effort that was chosen", () => {
  const embedding: ProviderModel = { id: "e", name: "text-embed-3" };
  const custom: ModelProvider = {
    id: "c",
    name: "C",
    apiEndpoint: "https://c.example",
    apiKey: "",
    models: [embedding],
  };
  // The helper selection sets "low" by itself, so "high" in the result shows that the saved effort
  // is put back afterwards.
  const saved: ModelPreset = { ...buildPreset(custom, embedding), reasoning_effort: "high" };
  expect(validateOrFallback(saved, [custom, ...withKeys("2")], {}, "merge")).toMatchObject({
    preset: { model: "gpt-5-nano", reasoning_effort: "high" },
    reason: "not_chat_model",
  });
});

test("a hosted model that isn't listed yet is held by a stand-in", () => {
  const [hosted] = withKeys("vantre") as [ModelProvider];
  const selection = { provider_id: "vantre", model_id: "vantre-small" };
  expect(toPreset(selection, [{ ...hosted, models: [] }])).toMatchObject({
    model: "small",
    deferSamplingToGateway: true,
  });
  expect(toPreset({ ...selection, model_id: "vantre-none" }, [hosted])).toBeNull();
  // Hosted models leave sampling to the gateway, so buildPreset adds no temperature key.
  expect(toPreset(selection, [hosted])).not.toHaveProperty("temperature");
});

// With all five efforts allowed, "low" is expected, so "none" doesn't count as the least effort.
// Without a list, the result is "low" too.
test.each([
  [["xhigh", "high", "medium", "low", "none"], "low"],
  [["high", "medium"], "medium"],
  [undefined, "low"],
] as const)("the least effort of %j is %s", (allowedReasoningEfforts, effort) => {
  // The table's arrays are readonly because of "as const", so they are copied into ordinary ones;
  // undefined passes through.
  const capabilities = { allowedReasoningEfforts: allowedReasoningEfforts && [...allowedReasoningEfforts] };
  const preset = { ...onLocal("m"), supportsReasoningEffort: true, capabilities };
  expect(withLowestReasoningEffort(preset).reasoning_effort).toBe(effort);
});

// The second row has only ids, so its names come from the catalogue. The later rows match no entry
// and use their own fields, down to "Unknown" for an empty preset.
test.each([
  [null, "None", "None"],
  [{ provider_id: "1", model_id: "1l" }, "Anthropic Opus 4.6", "Opus 4.6"],
  [{ name: "Anthropic Sonnet 4.6" }, "Anthropic Sonnet 4.6", "Sonnet 4.6"],
  [{ provider: "Local", displayName: "Local Qwen3 8B", model: installed }, "Local Qwen3 8B", "Qwen3 8B"],
  [{ provider: "Mine", displayName: "Small" }, "Mine Small", "Small"],
  [{}, "Unknown", "Unknown"],
])("%j is shown as %s", (preset, name, short) => {
  expect([
    getDisplayName(preset, PREDEFINED_PROVIDERS),
    getCondensedDisplayName(preset, PREDEFINED_PROVIDERS),
  ]).toEqual([name, short]);
});
