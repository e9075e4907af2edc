// Prints each English text that the window's code doesn't use, and fails if there is one.
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

const TABLES = "window/i18n/en";

const rowsOf = (table, path) =>
  Object.entries(table).flatMap(([name, row]) =>
    typeof row === "string" ? [[path + name, row]] : rowsOf(row, `${path}${name}.`),
  );
const texts = readdirSync(TABLES).flatMap((file) =>
  rowsOf(JSON.parse(readFileSync(join(TABLES, file), "utf8")), `${file.replace(".json", "")}:`),
);

const code = readdirSync("window", { recursive: true })
  .filter((path) => /(?<!\.test)\.tsx?$/.test(path))
  .map((path) => readFileSync(join("window", path), "utf8"))
  .join("\n");
const named = new Set([...code.matchAll(/["`](\w+:[\w.-]+)["`]/g)].map(([, key]) => key));
for (const [, text] of texts) for (const [, key] of text.matchAll(/\$t\((.+?)\)/g)) named.add(key);
/** The beginnings of keys that the code puts together, as in `common:status.${name}`. */
const beginnings = [...new Set([...code.matchAll(/`(\w+:[\w.-]+)\$\{/g)].map(([, start]) => start))];

/** Some views name the group of their texts once, and then only the rest of each key. */
const isNamed = (key) =>
  named.has(key) ||
  beginnings.some((start) => key.startsWith(start)) ||
  (key.includes(".") && isNamed(key.replace(/\.[^.]*$/, "")));

const unused = texts
  .map(([key]) => key.replace(/(_(studio|zero|one|other))+$/, ""))
  .filter((key) => !isNamed(key));
for (const key of unused) console.error(`${key}: no code names this text`);
if (unused.length > 0) process.exit(1);
