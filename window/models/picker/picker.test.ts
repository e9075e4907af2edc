/*
 * Checks the model picker's plain functions: the choice of providers, the rows for browsing,
 * searching and recent models, the preset made on a pick, the list's position and the installed
 * local models that aren't served. Small builders make models and providers with just the fields a
 * case needs, and rows are compared as short text lists. Times and window sizes are passed in as
 * arguments, so no result depends on the clock or a real window.
 */
import { expect, test } from "vitest";
import type { ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { findUsableProviders, providerRows, recentRows, searchRows, stoppedRows } from "./modelRows";
import { placeList } from "./placeList";
import { presetForPick } from "./presetForPick";
import { withRecentModel } from "./recentModels";
import { findStoppedLocalModels } from "./stoppedLocalModels";

const model = (id: string, more: Partial<ProviderModel> = {}): ProviderModel => ({ id, name: id, ...more });
const provider = (
  name: string,
  models: ProviderModel[],
  more: Partial<ModelProvider> = {},
): ModelProvider => ({
  id: name,
  name,
  apiEndpoint: `https://${name}.example`,
  apiKey: "key",
  isPredefined: true,
  models,
  ...more,
});
/**
 * A row that isn't a model shows up as its kind, so an unexpected heading or notice makes a
 * comparison fail too.
 */
const texts = (rows: ReturnType<typeof searchRows>) =>
  rows.map((row) => (row.kind === "model" ? row.model.id : row.kind));

// A provider without a state counts as usable, and so does one still loading with an empty key;
// "invalid" drops out. In "twice", the second "x" and the blank name give no row.
test("offers what can be used now, each name once", () => {
  const hosted = provider("vantre", [model("vantre-large")], { isVantreProvider: true });
  const checked = provider("checked", [model("a")]);
  const refused = provider("refused", [model("b")]);
  const pending = provider("pending", [model("c")], { apiKey: "" });
  const states = { refused: { status: "invalid" }, pending: { status: "loading" } } as const;
  const all = [hosted, checked, refused, pending];
  expect(findUsableProviders(all, states, true)).toEqual([checked, pending]);
  expect(findUsableProviders(all, states, false)).toContain(hosted);
  const twice = provider("twice", [
    model("1", { name: "x" }),
    model("2", { name: "x" }),
    model("3", { name: " " }),
  ]);
  expect(texts(providerRows(twice))).toEqual(["1"]);
});

// In "anthropic op" the first word matches the provider and the second the model, so haiku is left
// out.
test("finds models by their provider's name too, and all of them by a blank", () => {
  const providers = [
    provider("Anthropic", [model("opus", { displayName: "Opus 4.6" }), model("haiku")]),
    provider("OpenAI", [model("gpt")]),
  ];
  expect(texts(searchRows(providers, "anthropic op"))).toEqual(["opus"]);
  expect(texts(searchRows(providers, " "))).toEqual(["opus", "haiku", "gpt"]);
});

// Picks are a day apart. The sixth, "f", pushes out "a", and the second "c" moves to the front
// instead of appearing twice. On day 9, "c" is 3 days old and "e" 5, but "b" is 8 and too old; "f"
// and "d" are recent, but the provider no longer has them.
test("remembers five models, and shows those of this week that are still there", () => {
  const day = 24 * 60 * 60 * 1000;
  const pick = (id: string) => ({ provider_id: "p", model_id: id });
  const picked = ["a", "b", "c", "d", "e", "f", "c"].reduce(
    (recent, id, index) => withRecentModel(recent, pick(id), index * day),
    [] as ReturnType<typeof withRecentModel>,
  );
  expect(picked.map(({ modelId }) => modelId)).toEqual(["c", "f", "e", "d", "b"]);
  const present = provider(
    "p",
    ["b", "c", "e"].map((id) => model(id)),
  );
  expect(texts(recentRows(picked, [present], 9 * day))).toEqual(["c", "e"]);
});

const levels = (...allowedReasoningEfforts: ReasoningEffort[]) =>
  model("m", {
    supportsReasoningEffort: true,
    capabilities: { allowedReasoningEfforts, defaultReasoningEffort: "medium" },
  });
/**
 * The model's own "on" is what an effort it doesn't know, such as "high", turns into below.
 */
const onOff = model("m", { capabilities: { reasoningType: "on-off" }, reasoning_effort: "on" });
test.each<[ProviderModel, before: ReasoningEffort | undefined, after: ReasoningEffort | undefined]>([
  [levels("high", "low"), "high", "high"],
  [levels("medium", "low"), "high", "medium"],
  [levels(), "on", "medium"],
  [onOff, "off", "off"],
  [onOff, "high", "on"],
  [model("m", { supportsReasoningEffort: true }), undefined, "low"],
  [model("m"), "high", undefined],
])("a picked model %j after one with %s thinks %s", (picked, effort, after) => {
  const preset = presetForPick(provider("P", [picked]), picked, { effort, shownEffort: "low" });
  expect(preset.reasoning_effort).toBe(after);
});

// With the trigger at 285, both sides have 271 pixels, so the list goes up: bottom is 600 - 285 +
// 6 = 321. At 100 there are 456 below, cut to 420. With right at 50, left would be -310 and is
// raised to 8.
test("a list opens to the roomier side, upward when both are equal, and stays in the window", () => {
  const size = { width: 1000, height: 600 };
  const at = (top: number, right: number) => placeList({ top, bottom: top + 30, right, width: 100 }, size);
  expect(at(285, 900)).toMatchObject({ bottom: 321, left: 540, maxHeight: 271 });
  expect(at(100, 900)).toMatchObject({ top: 136, maxHeight: 420 });
  expect(at(550, 50)).toMatchObject({ left: 8 });
});

// "a" is ready and so left out. "b" gets its name and file from the catalog, while "c" has no
// entry there and thus no served name.
test("installed models wait in the list until the engine serves them", () => {
  const installed = ["a", "b", "c"].map((modelId) => ({
    modelId,
    displayName: modelId,
    directory: `C:\\m\\${modelId}`,
  }));
  const catalog = { b: { id: "b", displayName: "B", primaryFile: "b.gguf", totalBytes: 1 } };
  const stopped = findStoppedLocalModels({ engine: { status: "ready", modelId: "a" }, installed, catalog });
  expect(stopped).toMatchObject([
    { displayName: "B", servedName: "C:\\m\\b\\b.gguf", isStarting: false },
    { displayName: "c", servedName: null },
  ]);
  expect(stoppedRows(stopped, " b").map(({ key }) => key)).toEqual(["b"]);
});
