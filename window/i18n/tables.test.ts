import { expect, test } from "vitest";

type Table = { [name: string]: string | Table };

const FILES = import.meta.glob<string>("./*/*.json", { eager: true, import: "default", query: "?raw" });
const LANGUAGES = [...new Set(Object.keys(FILES).map((path) => path.split("/")[1]))];

const rowsOf = (table: Table, path: string): [key: string, text: string][] =>
  Object.entries(table).flatMap(([name, row]) =>
    typeof row === "string" ? [[path + name, row] as [string, string]] : rowsOf(row, `${path}${name}.`),
  );

const textsOf = (language: string) =>
  Object.entries(FILES).flatMap(([path, table]) => {
    const [, folder, namespace] = path.replace(/\.json$/, "").split("/");
    return folder === language ? rowsOf(JSON.parse(table), `${namespace}:`) : [];
  });

/** What must be the same in every language: placeholders, names, tags, line breaks, and spaces at both ends. */
function formOf(text: string): string {
  const marks = text.match(/\{\{.+?\}\}|\$t\(.+?\)|<\/?\w+\/?>|\n/g) ?? [];
  return JSON.stringify([text.match(/^ */)?.[0], ...marks.toSorted(), text.match(/ *$/)?.[0], text === ""]);
}

/** The texts that may differ from English in these points. */
const OWN_FORMS: Record<string, string[]> = {
  // Nouns have no plural, and full-width parentheses need no space beside them.
  ja: [
    "chat:toolCall.lineCount",
    "settings:hooks.projectSectionHint",
    "settings:hooks.dialog.scopeProjectNone",
  ],
  fr: [
    // French has a space before a question mark.
    "common:companion.onboarding.planner.after",
    // French uses the singular for 0 as well.
    "settings:companion.forgetAllFacts.result.success_one",
  ],
};

test.each(LANGUAGES.filter((language) => language !== "en"))(
  "the tables of %s have the keys and forms of English",
  (language) => {
    const english = new Map(textsOf("en"));
    const texts = textsOf(language);
    expect(texts.map(([key]) => key)).toEqual([...english.keys()]);
    const differing = texts.filter(([key, text]) => formOf(text) !== formOf(english.get(key) ?? ""));
    expect(differing.map(([key]) => key).toSorted()).toEqual((OWN_FORMS[language] ?? []).toSorted());
  },
);

/** Matches the name of a settings page, a mode or a button within a text. */
const NAMINGS =
  /(?<!System )\bSettings (?=→|>)|\b(?:in|from|check) Settings\b|["“]([^"“”{}$]+)["”]|\b(?:[Cc]lick|switch to) ([A-Z]\w+(?: [A-Z]\w+)*)/g;

/** Texts that may contain such a name. In this one, "Build" is only a part of the button's name. */
const REPEATED_NAMES = ["settings:codeMap.autoBuild.description"];

// Together with the test above, this ensures in every language that a renamed button has its new name everywhere.
test("a text that sends the user to a page, a mode or a button takes its name from that one's own row", () => {
  const english = new Map(textsOf("en"));
  const names = new Set(english.values());
  const repeating = [...english].filter(([, text]) =>
    [...text.matchAll(NAMINGS)].some(([, quoted, clicked]) => names.has(quoted ?? clicked ?? "Settings")),
  );
  expect(repeating.map(([key]) => key)).toEqual(REPEATED_NAMES);
  const taken = [...english.values()].flatMap((text) => [...text.matchAll(/\$t\((.+?)\)/g)]);
  expect(taken.map(([, key]) => key).filter((key) => !english.has(key))).toEqual([]);
});
