/*
 * Tests how a vendor's list changes the catalogue and the default choice, and how stored listings
 * are read. The first test runs the whole path: compare the list, mark the providers' models, then
 * select the main and the helper model.
 */
import { expect, it } from "vitest";
import { compareWithCatalogue, readModelListings, withModelListings } from "./modelListings";
import { PREDEFINED_PROVIDERS } from "./predefined";
import { selectDefaultMergeModel, selectDefaultModel } from "./presets";

const listOf = (names: string[]) => names.map((name) => ({ id: name, name }));

// Each row has a description, the provider's id, the listed names, and the expected main and
// helper model. In the first, the ending "-20251001" is dropped, so the catalogue's undated name
// counts as listed.
it.each([
  [
    "a dated id stands for its alias",
    "1",
    ["claude-haiku-4-5-20251001"],
    "claude-haiku-4-5",
    "claude-haiku-4-5",
  ],
  ["a retired helper gives way", "2", ["gpt-5.1", "gpt-5.4-nano", "gpt-9"], "gpt-5.1", "gpt-5.4-nano"],
  ["one that is left is enough", "8", ["gpt-oss-120b", "newer"], "gpt-oss-120b", "gpt-oss-120b"],
  ["the vendor's own come in where none is left", "9", ["an-embedder", "newer"], "newer", "newer"],
])("chooses among listed models: %s", (_what, id, listed, main, helper) => {
  const listings = { [id]: compareWithCatalogue(id, listOf(listed)) };
  const providers = withModelListings(PREDEFINED_PROVIDERS, listings).filter(
    (provider) => provider.id === id,
  );
  const states = { [id]: { status: "valid" as const } };
  const chosen = [selectDefaultModel, selectDefaultMergeModel].map(
    (select) => select(providers, states).preset?.model,
  );
  expect(chosen).toEqual([main, helper]);
});

it("keeps a model that it once offered, for the chats that name it", () => {
  const first = compareWithCatalogue("9", listOf(["newer"]));
  // Passing `first` as the earlier listing is what preserves "newer". It comes after the new offer
  // in `added`, and is retired because this list lacks it.
  const { added, retired } = compareWithCatalogue("9", listOf(["newest"]), first);
  expect(added.map(({ name }) => name)).toEqual(["newest", "newer"]);
  expect(retired).toContain("newer");
});

it("leaves out what it can't read, and only that", () => {
  const model = { id: "9:a", name: "a" };
  // The entry "1" isn't a record and "2" has no `added`, so both are dropped whole. In "9" only
  // the bad items go: 7, null and the empty record.
  const stored = { "1": null, "2": { retired: [] }, "9": { retired: ["b", 7], added: [null, {}, model] } };
  expect(readModelListings(stored)).toEqual({ "9": { retired: ["b"], added: [model] } });
});
