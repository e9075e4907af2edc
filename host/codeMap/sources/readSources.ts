/*
 * Parses source files with tree-sitter and turns the query's matches into facts. For each file in
 * a batch the text is read, parsed and searched, and every match adds to one `Reading`; the whole
 * batch is saved at the end. Parsers and queries are made once per language and shared by later
 * files. Files that are missing are left out, while those that can't be read or parsed get facts
 * without definitions.
 */
import { lstatSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import type * as TreeSitter from "@vscode/tree-sitter-wasm";
import type { Definition, FileFacts, Reading, Use } from "./facts";
import { languageOf } from "./languages/allLanguages";
import type { Language } from "./languages/language";
import { saveBatch } from "./storedFacts";

const require = createRequire(import.meta.url);
const treeSitter: typeof TreeSitter = require("@vscode/tree-sitter-wasm");
const started = treeSitter.Parser.init();

const LONGEST_PARSE_MS = 3000;
/** Syntax trees are searched down to this level. With thousands of levels, the search would take minutes. */
const DEEPEST_MATCH = 200;
/** If a file's lines are longer than this on average, it was generated, and isn't parsed. */
const MINIFIED_LINE = 500;

const readers = new Map<Language, { parser: TreeSitter.Parser; query: TreeSitter.Query }>();

export async function readerOf(language: Language) {
  const known = readers.get(language);
  if (known) return known;
  // No grammar or parser can be created before the WebAssembly module has started.
  await started;
  const grammar = await treeSitter.Language.load(
    require.resolve(`@vscode/tree-sitter-wasm/wasm/tree-sitter-${language.grammar}.wasm`),
  );
  const reader = {
    parser: new treeSitter.Parser().setLanguage(grammar),
    query: new treeSitter.Query(grammar, language.query),
  };
  readers.set(language, reader);
  return reader;
}

/** Reads a batch of source files for the code map, and stores what they define, import and use. */
export async function readSources(root: string, store: string, paths: string[]): Promise<void> {
  const entries: [string, FileFacts][] = [];
  for (const path of paths) {
    // The state is taken before the text is read. If the file changes in between, the stored size
    // and time are the old ones, and the next comparison finds it changed.
    const found = lstatSync(join(root, path), { throwIfNoEntry: false });
    if (!found?.isFile()) continue;
    const reading = await readSource(path, textOf(join(root, path)));
    entries.push([path, { ...reading, size: found.size, modifiedAt: found.mtimeMs, readAt: Date.now() }]);
  }
  await saveBatch(store, entries);
}

function textOf(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    // The empty text still leads to stored facts, so the file isn't listed as unread on every
    // search.
    return "";
  }
}

async function readSource(path: string, text: string): Promise<Reading> {
  const language = languageOf(path);
  const reading: Reading = { package: language?.packageOf?.(path), definitions: [], imports: [], uses: [] };
  // 60,000 characters on 100 lines make an average of 600, so such a file is skipped. A package
  // that follows from the path is kept.
  if (!language || text.length / text.split("\n").length > MINIFIED_LINE) return reading;
  const { parser, query } = await readerOf(language);
  // The time starts after the grammar has loaded, and parsing and searching share it. There is no
  // `await` from here on, so batches that run at once can't mix their work on the shared parser.
  const until = performance.now() + LONGEST_PARSE_MS;
  const isLate = () => performance.now() > until;
  const tree = parser.parse(text, null, { progressCallback: isLate });
  if (!tree) {
    // After a cancelled parse, the parser would go on with the old text at its next call, which
    // may be for another file.
    parser.reset();
    return reading;
  }
  try {
    const limits = { maxStartDepth: DEEPEST_MATCH, progressCallback: isLate };
    for (const { captures } of query.matches(tree.rootNode, limits)) note(reading, language, captures);
  } finally {
    // The tree lies in the parser's WebAssembly memory, which the garbage collector doesn't free.
    tree.delete();
  }
  return reading;
}

function note(reading: Reading, language: Language, captures: TreeSitter.QueryCapture[]): void {
  // `captures` holds a single match, so the name or receiver found belongs to the same definition
  // or use.
  const textOf = (wanted: string) => captures.find(({ name }) => name === wanted)?.node.text;
  for (const { name: capture, node } of captures) {
    const line = node.startPosition.row + 1;
    // `define.function` splits into `define` and `function`. Helper captures such as `name` and
    // `_f` fit no branch and are passed over.
    const [what, kind] = capture.split(".");
    if (what === "import") reading.imports.push(...language.readImport(node));
    else if (what === "package") reading.package ??= node.text;
    else if (what === "use")
      reading.uses.push({ name: node.text, receiver: textOf("receiver"), kind: kind as Use["kind"], line });
    else if (what === "define")
      reading.definitions.push({
        name: textOf("name") ?? "",
        kind: kind as Definition["kind"],
        line,
        endLine: node.endPosition.row + 1,
      });
  }
}
