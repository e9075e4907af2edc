/*
 * Pins down the rules of the catalogue by examples: token budgets, local models and endpoints,
 * stored model references, attachment types and the display of token counts. The functions are
 * called directly with literal values, and the tests share no state, so each can run alone. Many
 * rows sit at a limit or hold malformed input, where the expected result is a fallback instead of
 * an exception.
 */
import { expect, test } from "vitest";
import { isChatModel, isLocalEndpoint, type ModelProvider } from "../../contract";
import {
  applyModelInfoBudgets,
  checkModelBudget,
  documentExtForMime,
  formatTokenCount,
  getUsableInputWindow,
  isLocalProvider,
  isVideoMime,
  localModelDirName,
  localModelId,
  localModelLabel,
  parseModelInfoContextWindows,
  resolveMaxTokens,
  sanitizeTokenCount,
  TEXT_ATTACHMENT_EXTENSIONS,
  TEXT_ATTACHMENT_MIMES,
  toMediaCapabilities,
  toModelRef,
} from ".";

// Without a reserve, 50,000 of 200,000 tokens are kept free but only 64,000 of 1,000,000, so the
// share isn't the same for every window. A given reserve is subtracted as it is: 100,000 - 20,000
// = 80,000. An unknown window leaves 0, not -5.
test.each([
  [200_000, undefined, 150_000],
  [1_000_000, undefined, 936_000],
  [100_000, 20_000, 80_000],
  [8192, 8192, 0],
  [undefined, 5, 0],
])("a window of %j with %j kept free leaves %i", (max_tokens, max_completion_tokens, usable) => {
  expect(getUsableInputWindow({ max_tokens, max_completion_tokens })).toBe(usable);
});

test("a reserve that fills the window is repaired where the window is large enough", () => {
  // The repaired reserve is a quarter of the window: 32,768 / 4 = 8192. A window of 16,000 isn't
  // repaired.
  expect(checkModelBudget(32_768, 32_768)).toMatchObject({ kind: "clamped", max_completion_tokens: 8192 });
  expect(checkModelBudget(16_000, 16_000)).toEqual({ kind: "unusable", usableWindow: 0 });
  expect(checkModelBudget(undefined, 100)).toMatchObject({ kind: "unusable" });
  // Plain objects inherit a member called `toString`. The second call would fail if a lookup by
  // name returned that member instead of the default.
  expect([resolveMaxTokens(undefined, "VANTRE-SMALL"), resolveMaxTokens(0, "toString")]).toEqual([
    262_144, 60_000,
  ]);
  // In turn: a fraction is cut off, a count above the limit is refused, a count below one is
  // refused, and a string isn't converted.
  expect([20_000_000.7, 20_000_001, 0.5, "5"].map(sanitizeTokenCount)).toEqual([
    20_000_000,
    undefined,
    undefined,
    undefined,
  ]);
});

// "Big" tells no budget with its 0, so "big" counts and the later "BIG" is ignored. The names
// differ only in case and mean the same model. The entry "odd" isn't an object and must not break
// the parsing.
test("the first listed entry that tells a budget counts, kept within bounds", () => {
  const entry = (model_name: string, model_info: unknown) => ({ model_name, model_info });
  const budgets = parseModelInfoContextWindows({
    data: [
      entry("Big", { max_tokens: 0 }),
      entry("big", { max_input_tokens: 1_048_576, max_output_tokens: 200_000 }),
      entry("BIG", { max_tokens: 5 }),
      entry("small", { max_tokens: 8192, max_output_tokens: 8192 }),
      "odd",
    ],
  });
  const models = [
    { id: "1", name: "BIG" },
    { id: "2", name: "small" },
    { id: "3", name: "other" },
  ];
  const applied = applyModelInfoBudgets(models, budgets);
  // The announced 200,000 output tokens are lowered to 81,920. The small model's output would fill
  // its window, so it gets a quarter: 8192 / 4 = 2048.
  expect(applied.map((model) => model.max_completion_tokens)).toEqual([81_920, 2048, undefined]);
  // `toBe` compares identity: a model without a budget stays the same object, and applying the
  // same budgets again returns the same array. Callers can thus detect a change by reference.
  expect(applied[2]).toBe(models[2]);
  expect(applyModelInfoBudgets(applied, budgets)).toBe(applied);
});

// Every address that starts with 127 is loopback, while one in the local network belongs to
// another machine. A host name that merely begins with "localhost" doesn't count, and addresses
// that can't be parsed give false.
test.each([
  ["localhost:1234", true],
  ["http://127.8.9.10/v1", true],
  ["[::1]:8080", true],
  ["http://192.168.1.5", false],
  ["https://localhost.example.org", false],
  ["http://a b", false],
  [" ", false],
])("%j is on this machine: %s", (address, isLocal) => {
  expect(isLocalEndpoint(address)).toBe(isLocal);
});

test("one local model makes a provider local", () => {
  const models = [
    { id: "a", name: "a" },
    { id: "b", name: "b", apiEndpoint: "http://localhost:11434" },
  ];
  expect(
    isLocalProvider({ id: "x", name: "X", apiEndpoint: "https://x.example", models } as ModelProvider),
  ).toBe(true);
});

// The folder comes from an absolute path, here with backslashes, and a relative path gives null.
// The label prefers the display name without its provider prefix. If that leaves nothing, as with
// "Local" alone, it falls back to the model.
test("an installed model is known by its folder and named by its file", () => {
  const model = "C:\\data\\local-models\\qwen3\\model-Q4.GGUF";
  expect([localModelDirName({ model }), localModelLabel({ model })]).toEqual(["qwen3", "model-Q4"]);
  expect(localModelDirName({ model: "local-models/qwen3/model.gguf" })).toBeNull();
  expect(localModelLabel({ model, provider: "Local", displayName: "Local · Qwen3 8B" })).toBe("Qwen3 8B");
  expect(localModelLabel({ model: "m", provider: "Local", displayName: "Local" })).toBe("m");
});

test("a local model's id depends on provider and name alone", () => {
  // The literal fixes the way the id is derived, so a change that would give existing models new
  // ids fails here.
  expect(localModelId("4", "llama3")).toBe("local-070cfa388d7a538b");
  // Both pairs join to "412", so an id made from the plain concatenation would be the same for two
  // different models.
  expect(localModelId("4", "12")).not.toBe(localModelId("41", "2"));
});

test.each([
  ["claude-opus-4-6", true],
  ["text-embedding-3-small", false],
  ["bge-m3", false],
  ["gpt-4o-transcribe", false],
  ["openai/gpt-image-1", false],
  ["veo-3", false],
  ["fluxion-7b", true],
])("%s can chat: %s", (name, canChat) => {
  expect(isChatModel({ name })).toBe(canChat);
  // Output of images alone overrules the name, even for names that can chat.
  expect(isChatModel({ name, outputModalities: ["image"] })).toBe(false);
});

// Keys may be mixed, as in `providerId` with `model`, and ids are trimmed. An id that is blank
// after trimming counts as missing, which makes the whole reference null.
test("stored references to a model are read in every form", () => {
  expect(toModelRef({ providerId: " 1 ", model: "m" })).toEqual({ provider_id: "1", model_id: "m" });
  expect([
    toModelRef({ providerId: "1", model_id: " " }),
    toModelRef({ providerId: "1" }),
    toModelRef("1"),
  ]).toEqual([null, null, null]);
});

test("files are told apart by their type", () => {
  // These counts change with each new row in the table of text types. There are fewer types than
  // extensions because rows can list several extensions and some share a type.
  expect([TEXT_ATTACHMENT_EXTENSIONS.length, TEXT_ATTACHMENT_MIMES.length]).toEqual([42, 28]);
  expect([
    documentExtForMime("APPLICATION/PDF"),
    documentExtForMime("text/markdown"),
    documentExtForMime(null),
  ]).toEqual(["pdf", null, null]);
  expect([isVideoMime("VIDEO/WEBM"), isVideoMime("video/quicktime")]).toEqual([true, false]);
  expect(toMediaCapabilities({ supportsImage: true, supportsToolUse: true })).toEqual({
    supportsImage: true,
  });
});

// Counts are cut, not rounded: 999,999 gives "999k" and never "1000k".
test.each([
  [Number.NaN, "0"],
  [999.7, "999"],
  [999_999, "999k"],
  [1_234_567, "1.2m"],
])("writes %d tokens as %s", (count, text) => {
  expect(formatTokenCount(count)).toBe(text);
});
