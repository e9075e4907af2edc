import { basename } from "node:path";
import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";
import { MOST_CHARACTERS } from "./textLines";
import { ToolError } from "./tool";

const PAGE_START = /^\[Page (\d+)\]$/m;
/** Only this many pages are drawn for one call, since each takes as much of the model's context as a long text. */
const MOST_DRAWN = 10;

/** The extensions of documents that are read as text. */
export const DOCUMENTS = new Set(["pdf", "docx", "xlsx", "pptx", "doc", "xls", "ppt"]);

export const extensionOf = (path: string): string => path.slice(path.lastIndexOf(".") + 1).toLowerCase();

/** Returns the text of a document. `pages` selects pages of a PDF, such as "3" or "2-5,8". */
export async function readPages(
  path: string,
  pages: string | undefined,
  threads: Pick<Threads, "run">,
): Promise<{ text: string; rest?: string }> {
  const document = await threads.run(fileTasks.readDocument, path, extensionOf(path)).catch(refuse);
  const { pageCount, warnings } = document;
  const text = pages ? choosePages(document.text, pages, pageCount ?? 0) : document.text;
  const notes = [...warnings];
  if (text.length > MOST_CHARACTERS)
    notes.push(
      pageCount
        ? `Cut here. The document has ${pageCount} pages; read the rest with pages="N-M".`
        : "Cut here; the document is longer.",
    );
  return { text: text.slice(0, MOST_CHARACTERS), rest: notes.join(" ") || undefined };
}

/** Draws pages of a PDF, since many models that see pictures can't read a PDF. Without `pages`, draws the first ones. */
export async function drawPages(
  path: string,
  pages: string | undefined,
  threads: Pick<Threads, "run">,
): Promise<{ pictures: Uint8Array[]; title: string }> {
  const { pageCount = 0 } = await threads.run(fileTasks.readDocument, path, "pdf").catch(refuse);
  const wanted = pageNumbers(pages ?? `1-${pageCount}`, pageCount);
  const drawn = wanted.slice(0, MOST_DRAWN);
  const pictures = await threads.run(fileTasks.renderPdfPages, path, drawn).catch(refuse);
  const limit = wanted.length > MOST_DRAWN ? ` (one call shows at most ${MOST_DRAWN})` : "";
  return { pictures, title: `${basename(path)}, pages ${drawn.join(", ")} of ${pageCount}${limit}` };
}

function refuse(): never {
  throw new ToolError("This document can't be read. It may be damaged or protected by a password.");
}

function pageNumbers(pages: string, count: number): number[] {
  const wanted = new Set<number>();
  for (const part of pages.split(",")) {
    const [, from, to = from] = part.trim().match(/^(\d+)(?:\s*-\s*(\d+))?$/) ?? [];
    if (!from || Number(from) < 1 || Number(from) > Number(to) || Number(to) > count)
      throw new ToolError(`"${pages}" names no pages of this document; it has ${count}. Write "3" or "2-5".`);
    for (let page = Number(from); page <= Number(to); page++) wanted.add(page);
  }
  return [...wanted];
}

function choosePages(text: string, pages: string, count: number): string {
  const wanted = pageNumbers(pages, count);
  const byPage = new Map<number, string>();
  const pieces = text.split(PAGE_START);
  for (let at = 1; at < pieces.length; at += 2) byPage.set(Number(pieces[at]), pieces[at + 1].trim());
  return wanted.map((page) => `[Page ${page}]\n${byPage.get(page) ?? "(no text)"}`).join("\n\n");
}
