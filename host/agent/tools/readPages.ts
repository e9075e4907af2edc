import { fileTasks } from "../../files/threadTasks";
import type { Threads } from "../../threads/threads";
import { MOST_CHARACTERS } from "./textLines";
import { ToolError } from "./tool";

const PAGE_START = /^\[Page (\d+)\]$/m;

/** The extensions of documents that are read as text. */
export const DOCUMENTS = new Set(["pdf", "docx", "xlsx", "pptx", "doc", "xls", "ppt"]);

export const extensionOf = (path: string): string => path.slice(path.lastIndexOf(".") + 1).toLowerCase();

/** Returns the text of a document. `pages` selects pages of a PDF, such as "3" or "2-5,8". */
export async function readPages(
  path: string,
  pages: string | undefined,
  threads: Pick<Threads, "run">,
): Promise<{ text: string; rest?: string }> {
  const document = await threads.run(fileTasks.readDocument, path, extensionOf(path)).catch(() => {
    throw new ToolError("This document can't be read. It may be damaged or protected by a password.");
  });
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

function choosePages(text: string, pages: string, count: number): string {
  const wanted = new Set<number>();
  for (const part of pages.split(",")) {
    const [, from, to = from] = part.trim().match(/^(\d+)(?:\s*-\s*(\d+))?$/) ?? [];
    if (!from || Number(from) < 1 || Number(from) > Number(to) || Number(to) > count)
      throw new ToolError(`"${pages}" names no pages of this document; it has ${count}. Write "3" or "2-5".`);
    for (let page = Number(from); page <= Number(to); page++) wanted.add(page);
  }
  const byPage = new Map<number, string>();
  const pieces = text.split(PAGE_START);
  for (let at = 1; at < pieces.length; at += 2) byPage.set(Number(pieces[at]), pieces[at + 1].trim());
  return [...wanted].map((page) => `[Page ${page}]\n${byPage.get(page) ?? "(no text)"}`).join("\n\n");
}
