/*
 * Pins down which settings a query finds and in what order. Most cases go through labels, which
 * runs matchSettings over the real SETTINGS_SEARCH_ENTRIES and keeps the labels only, so renaming
 * a setting there can break them. The cases about page texts and single letters use small indexes
 * of their own, and the last one checks the entries built from providers.
 */
import { expect, test } from "vitest";
import type { ModelProvider } from "../../../contract";
import { buildProviderSearchEntries } from "./buildProviderSearchEntries";
import { matchSettings } from "./matchSettings";
import { SETTINGS_SEARCH_ENTRIES, type SettingsSearchEntry } from "./searchEntries";

const labels = (query: string) => matchSettings(query, SETTINGS_SEARCH_ENTRIES).map(({ label }) => label);

test("settings named by the query come before those found by section or keyword", () => {
  const found = labels("  GIT ");
  // The label contains "git" inside "github", so it sorts ahead of entries that matched by section
  // or keyword.
  expect(found[0]).toBe("Enable GitHub Issue Creation");
  expect(found.slice(1)).toEqual(expect.arrayContaining(["Enable Auto-Commit", "Enable Auto-Push"]));
});

test.each([
  ["dark mode", "Theme"],
  ["light theme", "Theme"],
  ["auto commit", "Enable Auto-Commit"],
  ["git commit", "Enable Auto-Commit"],
  ["start on login", "Background & startup"],
  ["open at login", "Background & startup"],
])("%j finds %j", (query, label) => expect(labels(query)[0]).toBe(label));

test("what no name has is found in the text of the page, also written as one word", () => {
  const entry = (label: string, text: string): SettingsSearchEntry => ({
    id: label,
    tab: "general",
    label,
    section: "",
    keywords: [],
    text,
  });
  const index = [
    entry("Enable Auto-Commit", "Automatically pushes and commits"),
    entry("Enable Auto-Push", "Automatically pushes and commits"),
    entry("Local", "Connects LM Studio and others"),
  ];
  const found = (query: string) => matchSettings(query, index).map(({ label }) => label);
  // No label or section has "automatically", so the texts decide. Both entries match, and "push"
  // in its label moves the second one up.
  expect(found("push automatically")).toEqual(["Enable Auto-Push", "Enable Auto-Commit"]);
  expect(found("lmstudio")).toEqual(["Local"]);
  // "it" does occur in "Commit", but one entry of three exceeds the limit of 0.1 * 3, so the word
  // is dropped as too common.
  expect(found("nothing like it")).toEqual([]);
});

test("a single letter looks at labels and sections alone", () => {
  const withQ = [
    { id: "setting-x", tab: "general", label: "Other", section: "Else", keywords: ["quiet"] },
  ] as const;
  expect(matchSettings("q", withQ)).toEqual([]);
  expect(matchSettings("qu", withQ)).toHaveLength(1);
  // A blank query has no words, and every() on an empty list would otherwise accept all entries.
  expect(labels(" ")).toEqual([]);
});

test("each provider is found by its name and kind", () => {
  const provider = (id: string, more: Partial<ModelProvider>) =>
    ({ id, name: "OpenAI", ...more }) as ModelProvider;
  const entries = buildProviderSearchEntries([
    provider("2", {}),
    provider("4", { isLocal: true, isVantreProvider: true }),
  ]);
  expect(entries.map(({ id }) => id)).toEqual(["setting-provider-2", "setting-provider-4"]);
  expect(entries[1].keywords.slice(-5)).toEqual(["vllm", "llama.cpp", "localai", "vantre", "built-in"]);
});
