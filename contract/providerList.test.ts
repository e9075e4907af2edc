/*
 * Checks that windows which change the same provider list don't undo each other's changes, and
 * that stored providers can be read despite gaps. The merge helper compares each window's list
 * with the same starting list, passes the changes through JSON and applies them in order. The
 * small builders use a model's name as its id unless a case sets another.
 */
import { expect, test } from "vitest";
import type { ModelProvider, ProviderModel } from "./models";
import { changesBetween, type ProviderChanges, readProviders, withChanges } from "./providerList";

const model = (name: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  id: name,
  name,
  ...more,
});
const provider = (id: string, ...models: ProviderModel[]): ModelProvider => ({
  id,
  name: id,
  apiEndpoint: "",
  apiKey: "",
  models,
});

/** What the host has after two windows have changed the same list, each without the other's change. */
function merge(before: ModelProvider[], ...windows: ModelProvider[][]): ModelProvider[] {
  // An unchanged window gives undefined, which JSON.stringify wouldn't turn into text, hence the
  // empty record. Removals outlast the JSON because they're sent as null.
  const changes = windows.map((after) => JSON.stringify(changesBetween(before, after) ?? {}));
  return changes.reduce((list, text) => withChanges(list, JSON.parse(text) as ProviderChanges), before);
}

const mine = provider("mine", model("a"), model("b", { temperature: 1 }));

// When one window removes "mine" and the next renames it, applying the name leaves an entry
// without an id, which withChanges drops. In the last case, model "2" gives way to the stored "1"
// and passes on its place, 0, so "1" comes before "a".
test.each<[string, ModelProvider[][], object[]]>([
  [
    "add providers",
    [
      [mine, provider("x")],
      [mine, provider("y")],
    ],
    [mine, { id: "x" }, { id: "y" }],
  ],
  [
    "change fields of one provider",
    [[{ ...mine, apiEndpoint: "https://x" }], [{ ...mine, name: "Y" }]],
    [{ apiEndpoint: "https://x", name: "Y" }],
  ],
  [
    "set and empty fields of one model",
    [
      [{ ...mine, models: [mine.models[0], model("b", { temperature: 1, max_tokens: 5 })] }],
      [{ ...mine, models: [mine.models[0], model("b")] }],
    ],
    [{ models: [mine.models[0], { id: "b", max_tokens: 5 }] }],
  ],
  ["remove and change one provider", [[], [{ ...mine, name: "Y" }]], []],
  [
    "find the same new model",
    [
      [{ ...mine, models: [model("new", { id: "1", isManual: false }), ...mine.models] }],
      [{ ...mine, models: [model("new", { id: "2", isManual: false }), ...mine.models] }],
    ],
    [{ models: [{ id: "1" }, { id: "a" }, { id: "b" }] }],
  ],
])("two windows that %s at the same time lose nothing", (_what, windows, expected) => {
  const merged = merge([mine], ...windows);
  expect(merged).toMatchObject(expected);
  expect(merged).toHaveLength(expected.length);
});

test("of two listed models of one name the first stays, which chats have chosen", () => {
  const listed = ["1", "2"].map((id) => model("twice", { id, isManual: false }));
  const before = [provider("mine", ...listed)];
  const [{ models }] = merge(before, [
    { ...before[0], models: [{ ...listed[0], temperature: 1 }, listed[1]] },
  ]);
  // Model "2" is dropped although the window kept it, because both have isManual false and "1"
  // comes first in the stored list.
  expect(models).toMatchObject([{ id: "1", temperature: 1 }]);
});

test("reads a gap as empty, leaves out what names nothing, and takes hostile names for names", () => {
  // JSON.parse makes "__proto__" an own field, whereas an object literal would set the prototype.
  const settings = JSON.parse('{"__proto__":{"temperature":1},"constructor":{"temperature":2}}');
  const named = { ...mine, modelSettings: settings };
  expect(merge([mine], [named])[0].modelSettings).toEqual(settings);
  // The second "mine" is a duplicate id and is left out. The pair of 8192 limits on a manual model
  // is read as undefined, which toEqual treats like a missing field.
  expect(
    readProviders([
      null,
      { id: "mine" },
      { id: "mine" },
      { id: "x", models: [null, { id: "m", isManual: true, max_tokens: 8192, max_completion_tokens: 8192 }] },
    ]),
  ).toEqual([
    { id: "mine", name: "", apiKey: "", apiEndpoint: "", models: [] },
    { id: "x", name: "", apiKey: "", apiEndpoint: "", models: [{ id: "m", name: "", isManual: true }] },
  ]);
  expect(readProviders(undefined)).toEqual([]);
});
