import { lstatSync, readdirSync } from "node:fs";
import { dirname, join, relative, sep } from "node:path";
import type { ShelfEntry, StudioContextListing } from "../../contract";
import { MADE_HERE } from "../disk/documents";
import { staysInside } from "../disk/followLinks";
import { EARLIER_VERSIONS } from "../disk/keepVersion";

/**
 * Of each group, only so many of the newest files are listed. When so many documents are found, no further subfolder of
 * the project is read.
 */
const MOST_IN_GROUP = 1000;
/**
 * When the user attaches a document such as "plan.pdf", its text is stored beside it as "plan.pdf.txt", and its pages
 * as pictures. This matches the endings of these additional files.
 */
const EXTRACTED = /(?<=\.(pdf|docx?|xlsx?|pptx?))(\.txt|-page-\d+\.(jpg|png))$/i;
/**
 * Names of hidden files, and of folders with installed packages. Office programs put files with "~$" beside an open
 * document.
 */
const HIDDEN = /^(\.|~\$|(node_modules|venv|__pycache__)$)/;
/** The random part that a stored attachment has before its original name. */
const MEDIA_PREFIX = /^[\da-f]{8}-[\da-f]{4}-(?=.)/;

/**
 * Lists what the chats of a studio project can use: the project's documents, the files attached to its chats, and the
 * files that its chats made. This runs in a thread of its own, so it can use synchronous reads, which are faster.
 */
export async function listContext(project: string, chatsFolder: string): Promise<StudioContextListing> {
  const visibleIn = (folder: string) => {
    try {
      // The project's own folder may be a link. No other link is followed, since it may lead anywhere.
      if (!lstatSync(folder, { throwIfNoEntry: false })?.isDirectory() && folder !== project) return [];
      return readdirSync(folder, { withFileTypes: true }).filter(
        ({ name }) => !HIDDEN.test(name) && name !== EARLIER_VERSIONS,
      );
    } catch {
      return [];
    }
  };
  function collect(top: string, isDeep: boolean, most = Number.POSITIVE_INFINITY): ShelfEntry[] {
    const found: ShelfEntry[] = [];
    const folders = [top];
    for (const folder of folders) {
      if (found.length >= most) break;
      for (const entry of visibleIn(folder)) {
        const path = join(folder, entry.name);
        if (isDeep && entry.isDirectory()) folders.push(path);
        const facts = entry.isFile() && lstatSync(path, { throwIfNoEntry: false });
        if (!facts) continue;
        const [updatedAt, changedAt] = [facts.mtimeMs, Math.max(facts.mtimeMs, facts.birthtimeMs)].map(
          Math.floor,
        );
        found.push({ name: entry.name, path, updatedAt, changedAt });
      }
    }
    return found;
  }

  const own = collect(project, true, MOST_IN_GROUP);
  const documents = own.filter(({ path }) => dirname(path) === project);
  const inFolders = own.filter(({ path }) => dirname(path) !== project);
  for (const entry of inFolders) entry.name = relative(project, entry.path).replaceAll(sep, "/");
  const artifacts = join(project, MADE_HERE);
  const madeHere = (await staysInside(artifacts, project)) ? collect(artifacts, true) : [];
  const attached = visibleIn(chatsFolder).flatMap((chat) =>
    chat.isDirectory() && chat.name.startsWith("chat-")
      ? collect(join(chatsFolder, chat.name, "media"), false)
      : [],
  );
  const fromChats = attached.filter(({ name }) => !EXTRACTED.test(name));
  for (const entry of fromChats) entry.name = entry.name.replace(MEDIA_PREFIX, "");

  const newest = (entries: ShelfEntry[]) =>
    entries.sort((a, b) => b.updatedAt - a.updatedAt).slice(0, MOST_IN_GROUP);
  return {
    documents: newest(documents),
    inFolders: newest(inFolders),
    fromChats: newest(fromChats),
    madeHere: newest(madeHere),
    totals: {
      documents: documents.length,
      inFolders: inFolders.length,
      fromChats: fromChats.length,
      madeHere: madeHere.length,
    },
  };
}
