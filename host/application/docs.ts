/*
 * Reads one documentation page by name and reports failure as a value instead of throwing.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";

export const DOCS_INDEX = "INDEX.md";

type DocsPage = { ok: true; content: string } | { ok: false; error: string };

export async function readDocsPage(folder: string, name: string): Promise<DocsPage> {
  // Slashes don't match, so `../secret.md` is refused before any path is built.
  if (!/^[\w.-]+\.md$/.test(name)) return { ok: false, error: `"${name}" isn't the name of a page.` };
  try {
    return { ok: true, content: await readFile(join(folder, name), "utf8") };
  } catch {
    return { ok: false, error: `There is no page "${name}".` };
  }
}
