/*
 * Checks the pure functions behind the settings page with plain data, without rendering anything
 * or calling a server. Small builders make models and providers, and each test overrides just the
 * fields it is about. Some tests use the real predefined providers, so they depend on the ids,
 * names and prices in the catalogue and can fail when that changes.
 */
import { expect, test } from "vitest";
import type { ModelProvider, ProviderModel } from "../../../contract";
import { PREDEFINED_PROVIDERS } from "../../catalogue";
import { findHelperModels } from "./advanced/helperModels";
import { effortsOf, readSubagentValue, subagentValueOf } from "./advanced/subagentChoices";
import { buildNamingModelOptions } from "./codeMap/namingModels";
import { parseDailyLimitInput } from "./codeMap/parseDailyLimitInput";
import { costRating, intelligenceRating, makePriceScale } from "./modelTable/ratings";
import { nextSort, type SortState, sortModels } from "./modelTable/sortModels";
import { modelsButtonState } from "./providerCard/modelsButtonState";
import { providerKeyIndicator } from "./providerCard/providerKeyIndicator";

/**
 * The name doubles as the id, so a test can refer to a model by its name.
 */
const model = (name: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  id: name,
  name,
  ...more,
});
/**
 * isPredefined is left unset, which makes this a custom provider unless a test says otherwise.
 */
const provider = (more: Partial<ModelProvider> = {}): ModelProvider => ({
  id: "mine",
  name: "Mine",
  apiEndpoint: "https://mine.example",
  apiKey: "key",
  models: [],
  ...more,
});
/**
 * Keeps the catalogue's id, which the tests below rely on. The cast hides a failed search: a
 * misspelt name would give an object with nothing but a key.
 */
const predefined = (name: string): ModelProvider => ({
  ...(PREDEFINED_PROVIDERS.find((each) => each.name === name) as ModelProvider),
  apiKey: "key",
});
const one = [model("a")];

// The third row shows an outage outranking a valid status. The last two differ in the address:
// with one, the card asks for a model; with none, it stays quiet.
test.each([
  [{}, { status: "loading" }, "loading"],
  [{ models: one }, { status: "valid" }, "valid"],
  [{ models: one }, { status: "valid", severity: "info", message: "away", isOutage: true }, "unverified"],
  [{ models: one }, { status: "invalid", message: "no" }, "invalid"],
  [{ models: one }, { status: "idle", severity: "info", message: "hint" }, "unverified"],
  [{ models: one }, { status: "idle" }, "none"],
  [{}, { status: "invalid", message: "no" }, "invalid"],
  [{}, { status: "valid" }, "needsModel"],
  [{ apiEndpoint: "" }, { status: "idle" }, "none"],
] as const)("a provider %j that was found %j is marked %s", (more, state, kind) => {
  // The typed key is always empty here, so the address alone decides whether anything has been
  // filled in. The models are copied because "as const" makes the row's array read-only.
  expect(
    providerKeyIndicator(provider({ ...more, models: [...("models" in more ? more.models : [])] }), state, "")
      .kind,
  ).toBe(kind);
});

test.each([
  [provider({ models: one }), { kind: "show", count: 1 }],
  [provider(), { kind: "load" }],
  [provider({ apiEndpoint: " " }), { kind: "disabled", reason: "noEndpoint" }],
  [provider({ isPredefined: true }), { kind: "disabled", reason: "noDiscovery" }],
])("the models button of %j", (each, state) => {
  // With both flags off, the models, the address and the kind of provider decide the outcome.
  expect(modelsButtonState(each, { isExpanded: false, isValidating: false })).toEqual(state);
});

test("a column is sorted up, down and not at all; gaps stay last, the stored order stays as it is", () => {
  // Each click starts from the state the last one returned, so the fourth shows that the cycle
  // begins again.
  const steps: (SortState | null)[] = [null];
  for (let click = 0; click < 4; click++) steps.push(nextSort(steps[click], "mine", "context"));
  expect(steps.slice(1).map((sort) => sort?.direction)).toEqual(["asc", "desc", "default", "asc"]);
  // steps[2] is the descending sort of "mine". Another provider doesn't continue that cycle but
  // starts with ascending.
  expect(nextSort(steps[2], "other", "context").direction).toBe("asc");
  const models = [model("m10", { max_tokens: 5 }), model("m9"), model("M2", { max_tokens: 7 })];
  // The result is a list of positions in the stored array, not of models. Descending by context
  // gives 2, 0, 1 for the sizes 7, 5 and none. By name, "m9" comes before "m10", so digits are
  // compared as numbers.
  const sorted = (column: SortState["column"], direction: SortState["direction"]) =>
    sortModels(models, { column, direction }, { byWireName: true, scale: null });
  expect([sorted("context", "desc"), sorted("context", "asc"), sorted("name", "asc")]).toEqual([
    [2, 0, 1],
    [0, 2, 1],
    [2, 1, 0],
  ]);
});

test("prices are rated on one scale over all providers", () => {
  const priced = (input_cpm: number, output_cpm = input_cpm) => model("m", { input_cpm, output_cpm });
  const models = [priced(0.1), priced(1), priced(10)];
  const scale = makePriceScale([provider({ models })]);
  // The prices grow tenfold each time and land on 1, 3 and 5, so the scale goes by ratio: on a
  // linear one, 1 would sit near the bottom. A price of 0 and a missing price both get the middle
  // rating.
  expect([...models, priced(0), model("m")].map((each) => costRating(each, scale))).toEqual([1, 3, 5, 3, 3]);
  // A single price leaves no range to place it in, so it gets the middle too.
  expect(costRating(priced(5), makePriceScale([provider({ models: [priced(5)] })]))).toBe(3);
  const thinker = model("m", { intelligenceRating: 4, intelligenceRatingByReasoning: { high: 5, none: 2 } });
  // "on" takes the rating for high and "off" the one for none. "low" has no rating of its own and
  // falls back to the general 4.
  const rated = (["on", "off", "low"] as const).map((reasoning_effort) =>
    intelligenceRating({ ...thinker, reasoning_effort }),
  );
  expect(rated).toEqual([5, 2, 4]);
});

test("side work is offered small models of known providers, and whatever a server of one's own has", () => {
  // The embedding model is expected to be left out, while "big" is offered in spite of its name
  // because the server is the user's own.
  const own = provider({ models: [model("big"), model("text-embedding-3")] });
  // The keys are provider ids, "2" being OpenAI's. Google has no entry and is missing from the
  // result, while an idle state with an info message is enough for the user's own server.
  const offered = findHelperModels([predefined("OpenAI"), own, predefined("Google")], {
    "2": { status: "valid" },
    mine: { status: "idle", severity: "info", message: "It lists no models." },
  });
  expect(offered.map(({ models }) => models.map(({ name }) => name))).toEqual([
    ["gpt-5.4-mini", "gpt-5.4-nano", "gpt-5-nano"],
    ["big"],
  ]);
});

test("a pinned sub-agent model keeps its effort, also the one that turns thinking off", () => {
  const openai = predefined("OpenAI");
  const [gpt] = openai.models;
  expect(effortsOf(gpt)).toEqual(["xhigh", "high", "medium", "low", "none"]);
  const offered = [{ provider: openai, models: openai.models }];
  // The value holds the provider id, the model id and the effort, separated by "::".
  const value = `custom:2::${gpt.id}::none`;
  const preset = readSubagentValue(value, offered);
  expect(preset).toMatchObject({ model_id: gpt.id, reasoning_effort: "none" });
  // Writing the preset back must give the same text, or the saved choice would no longer match its
  // option.
  expect(preset && subagentValueOf(preset, [openai])).toBe(value);
  // A model that isn't offered gives null rather than a preset that points nowhere.
  expect(readSubagentValue("custom:2::gone::low", offered)).toBeNull();
});

test("the code map is named by cheap models, and says why a saved one isn't offered", () => {
  // Sets the output price alone, as the limit is tested on that.
  const priced = (name: string, output_cpm?: number) => model(name, { output_cpm });
  const own = provider({
    models: [
      priced("dear", 2.41),
      priced("fair", 2.4),
      priced("cheap", 1),
      priced("unknown"),
      priced("canada-chat", 1),
    ],
  });
  const providers = [own, predefined("Anthropic")];
  const options = (provider_id: string, model_id: string) =>
    buildNamingModelOptions({ provider_id, model_id }, providers, {});
  const { groups } = buildNamingModelOptions(null, providers, {});
  // The limit includes 2.4 and excludes 2.41. The result is sorted by price, not by the order
  // above. A model without a price is left out, and so is "canada-chat" at a price of 1, so price
  // isn't the only condition.
  expect(groups.map(({ models }) => models.map(({ name }) => name))).toEqual([["cheap", "fair"]]);
  expect(options("mine", "fair").value).toBe("mine::fair");
  expect(options("mine", "dear")).toMatchObject({ value: "unavailable", unavailableReason: "too_costly" });
  expect(options("1", "1l").unavailableReason).toBe("too_costly");
  // This provider isn't in the list passed in, yet its name and its model's name are still found
  // for the message.
  expect(options("03", "03f")).toMatchObject({
    unavailableReason: "unavailable",
    unavailable: { provider: "Google", model: "Gemini 3.0 Flash" },
  });
});

// A comma works as a decimal sign, so thousands separators are refused rather than misread.
// Amounts above 100 are lowered to 100 and tiny ones raised to 0.01, but 0 stays 0.
test.each([
  ["1,5", 1.5],
  ["1.", 1],
  [",5", 0.5],
  ["0", 0],
  ["150", 100],
  ["0.001", 0.01],
  [" ", "empty"],
  ["-1", "invalid"],
  ["1 000", "invalid"],
  ["1,000.50", "invalid"],
])("a daily limit of %j is read as %s", (text, expected) => {
  // An input that isn't an amount is compared by its kind, so one column can hold both numbers and
  // words.
  const input = parseDailyLimitInput(text);
  expect(input.kind === "amount" ? input.amount : input.kind).toBe(expected);
});
