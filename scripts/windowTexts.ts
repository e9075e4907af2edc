import { readdirSync, readFileSync } from "node:fs";
import { dirname, relative, resolve } from "node:path";
import type { Plugin } from "vite";

type Table = { [name: string]: string | Table };

const FOLDER = "window/i18n";
const ENGLISH = `${FOLDER}/en`;
const GROUP = "virtual:texts/";

const readTable = (path: string): Table => JSON.parse(readFileSync(path, "utf8"));

/** Plural forms and the studio's wordings belong to their text: "count_one", "title_studio". */
const groupOf = (name: string): string => name.split("_")[0];

const groups = new Set(
  readdirSync(ENGLISH).flatMap((file) =>
    Object.keys(readTable(`${ENGLISH}/${file}`)).map(
      (name) => `${file.replace(".json", "")}/${groupOf(name)}`,
    ),
  ),
);

const mendTexts = (table: Table, mend: (text: string) => string): Table =>
  Object.fromEntries(
    Object.entries(table).map(([name, row]) => [
      name,
      typeof row === "string" ? mend(row) : mendTexts(row, mend),
    ]),
  );

/** French has a space before these marks and inside its quotation marks. No line may break there. */
const boundMarks = (text: string): string => text.replace(/ (?=[:;?!»])|(?<=«) /g, "\u00a0");

/**
 * Replaces references to other texts, such as "$t(settings:title)". This happens before any value is in a text, so that
 * a value from a view, such as a model's name, is never read as a reference.
 */
function complete(rows: Table, folder: string): Table {
  const rowAt = (key: string) => {
    const [namespace, ...names] = key.split(/[:.]/);
    const table = readTable(`${folder}/${namespace}.json`);
    return names.reduce<Table | string>((row, name) => (row as Table)[name], table);
  };
  const named = mendTexts(rows, (text) => text.replace(/\$t\((.+?)\)/g, (_, key) => String(rowAt(key))));
  return folder.endsWith("fr") ? mendTexts(named, boundMarks) : named;
}

/** A browser reads a long table faster as text than as code. */
const asText = (table: Table): string => `JSON.parse(${JSON.stringify(JSON.stringify(table))})`;

/**
 * Makes each module of the window import the English texts that it uses, by the first part of their keys. So a window
 * loads only the texts of the code that it runs, and every view has its own texts.
 */
export const windowTexts: Plugin = {
  name: "window-texts",
  enforce: "pre",
  resolveId: (id) => (id.startsWith(GROUP) ? `\0${id}` : undefined),
  load(id) {
    if (!id.startsWith(`\0${GROUP}`)) return;
    const [, namespace, group] = id.split("/");
    const rows = Object.entries(readTable(`${ENGLISH}/${namespace}.json`)).filter(
      ([name]) => groupOf(name) === group,
    );
    const texts = asText(complete(Object.fromEntries(rows), ENGLISH));
    return `import { addTexts } from ${JSON.stringify(resolve(FOLDER, "i18n.ts"))};
addTexts(${JSON.stringify(namespace)}, ${texts});`;
  },
  transform: {
    filter: { id: /\.tsx?$|[\\/]i18n[\\/]\w+[\\/]\w+\.json$/ },
    handler(code, id) {
      if (id.endsWith(".json"))
        return {
          code: `export default ${asText(complete(JSON.parse(code), dirname(id)))}`,
          moduleType: "js",
        };
      // The bridge may not import the texts, and its channels have names like the texts' keys.
      if (/^(\.\.|bridge)[\\/]/.test(relative("window", id))) return;
      const named = [...code.matchAll(/["`](\w+):(\w+)/g)].map(
        ([, namespace, name]) => `${namespace}/${groupOf(name)}`,
      );
      // These imports follow the module's own, since the first import of the window's entry has to stay the first.
      return [...new Set(named)]
        .filter((group) => groups.has(group))
        .reduce((text, group) => `${text}\nimport "${GROUP}${group}";`, code);
    },
  },
};
