/*
 * Makes documents searchable in three steps: it lists them, writes their texts into a temporary
 * folder, and searches that folder. Each temporary file is named after its document's index in the
 * list, and this number is how a found line gets its real path back. The extracted texts outlive a
 * search, so a later one needs to extract only new or changed documents.
 */
import { mkdtemp, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { fileTasks } from "../../files/threadTasks";
import { removeTemporary } from "../../storage/removeTemporary";
import type { Threads } from "../../threads/threads";
import { fileFilter } from "./fileFilter";
import { type FoundLines, findLines } from "./findLines";
import { DOCUMENTS, extensionOf } from "./readPages";
import type { ToolContext } from "./tool";

const MOST_DOCUMENTS = 500;
const LARGEST = 50 * 1024 ** 2;
const READING_MS = 15_000;
const READ_AT_ONCE = 4;
/**
 * Counted in characters of text, not in bytes, over all cached documents.
 */
const MOST_KEPT = 50_000_000;
const ONLY_DOCUMENTS = `*.{${[...DOCUMENTS].join()}}`;

export interface DocumentSearch {
  /** the arguments for ripgrep, without the files and folders to search */
  args: string[];
  /** the files and folders to search */
  labels: string[];
  /** only files like this */
  glob?: string;
  most: number;
}

/**
 * Searches Office and PDF files. Ripgrep can't read them, so it searches temporary files with their text. `unread`
 * lists the documents that weren't searched.
 */
export function createDocumentSearch(threads: Threads) {
  // Holds promises instead of finished texts, so searches that want the same document at once
  // share one extraction. The stamp of size and time tells whether an entry still fits the file.
  const texts = new Map<string, { stamp: string; text: Promise<string> }>();
  let kept = 0;

  async function textOf(path: string): Promise<string> {
    const { size, mtimeMs } = await stat(path);
    if (size > LARGEST) throw new Error("It's too large.");
    const stamp = `${size} ${mtimeMs}`;
    const known = texts.get(path);
    if (known?.stamp === stamp) return known.text;
    const text = threads.run(fileTasks.readDocument, path, extensionOf(path)).then(({ text }) => text);
    texts.set(path, { stamp, text });
    // The catch serves only this count, where a failed extraction adds 0; the caller still gets
    // the rejected promise. Above the limit the whole cache is dropped, but the text just read is
    // still returned.
    kept += (await text.catch(() => "")).length;
    if (kept > MOST_KEPT) {
      texts.clear();
      kept = 0;
    }
    return text;
  }

  return async function searchDocuments(
    { args, labels, glob = ONLY_DOCUMENTS, most }: DocumentSearch,
    context: ToolContext,
  ): Promise<FoundLines & { unread: string[] }> {
    const filter = fileFilter([glob], labels);
    const listed = await findLines(
      { args: ["--files", "--", ...labels], filter, most: MOST_DOCUMENTS },
      context,
    );
    // A glob from the caller can also match other files, such as *.txt, which are dropped here.
    const documents = listed.lines.filter((path) => DOCUMENTS.has(extensionOf(path)));
    if (documents.length === 0) return { lines: [], cut: false, unread: [] };

    const folder = await mkdtemp(join(tmpdir(), "vantre-search-"));
    try {
      const end = Date.now() + READING_MS;
      // All readers below draw from this one iterator, so each document is taken once, together
      // with its index.
      const waiting = documents.entries();
      const unread: string[] = [];
      const readWaiting = async () => {
        for (const [number, path] of waiting) {
          context.signal.throwIfAborted();
          // Once the time is up, the remaining documents go straight to `unread`. So do those that
          // fail or hold no text. An extraction that has already begun is still awaited.
          const text =
            Date.now() < end && (await textOf(resolve(context.project.folder, path)).catch(() => ""));
          if (text) await writeFile(join(folder, String(number)), text);
          else unread.push(path);
        }
      };
      await Promise.all(Array.from({ length: READ_AT_ONCE }, readWaiting));
      // The temporary folder takes the place of the project's folder, so that the paths found
      // begin with the number of a document.
      const found = await findLines(
        { args: [...args, "--", "."], filter: fileFilter([], []), most },
        { ...context, project: { ...context.project, folder } },
      );
      // A line that begins with 3 gets the path of the fourth document, since the index counts
      // from 0.
      const lines = found.lines.map((line) => line.replace(/^\d+/, (number) => documents[Number(number)]));
      return { lines, cut: found.cut, unread };
    } finally {
      // Also runs when a search is aborted or fails, so that the extracted texts don't stay on the
      // disk.
      await removeTemporary(folder);
    }
  };
}
