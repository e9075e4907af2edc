/*
 * Turns the host's listing of a project into a text for the system prompt. The text has three
 * groups of files, then advice on where to write and how to find more. Finished texts are kept in
 * a map for as long as the window's module lives, so later turns of a chat get the same words
 * without asking the host.
 */
import type { ShelfEntry, StudioContextListing } from "../../../contract";
import { inOneLine } from "../../context";

const MOST_SHOWN = 24;
const CHATS_FOLDER = ".vantre/chats";

/**
 * Stands in for the listing when there is no project path or the host fails, so that the prompt
 * still says where to look.
 */
const UNKNOWN = [
  "The workspace could not be listed for this turn.",
  `Glob the workspace folder to see what is there; anything you make for the user goes in ".vantre/artifacts/", and files attached in chats live under "${CHATS_FOLDER}/*/media/".`,
].join(" ");

const WHERE_TO_WRITE =
  'Write finished things that the user wants to keep (a summary, a one-pager, a plan, a deck, a comparison) into ".vantre/artifacts/" under a name a person would recognise, and name it in your answer in backticks: a click on the name opens it. What will be printed or sent is a web page, a Word document or a PDF: Markdown can\'t be printed here, nor can a page in its tab. The button at the right of its address opens it in the user\'s own browser, which prints it. A page holds its pictures itself, put there by a script: one that is only linked is lost when the page is sent or the picture\'s chat deleted. Working files and scripts go into the ".temp" folder inside ".vantre/artifacts/", which this listing leaves out. A document that needs a program is made by a script there: write it with `Write`, whose "what" tells the user what it makes, then run it with `python3 PATH` or `node PATH` and nothing else. The script installs what it lacks. A CSV file begins with a byte order mark ("utf-8-sig" in Python), or Excel breaks its umlauts. Read a document again before you rebuild it: the user may have changed it.';
const A_GLANCE = `This listing is a glance at the beginning of the chat: top-level documents only, nothing inside subfolders. To find anything else, glob the workspace folder, grep for a phrase you remember, or read a listed path; chat attachments are under "${CHATS_FOLDER}/<chat-id>/media/".`;
const IS_CUT = `Each group is cut at the ${MOST_SHOWN} most recent; the counts tell what was left out.`;

/** the listing of each chat's project */
const shelves = new Map<string, string>();

/**
 * Lists a project's documents, attachments and files made by agents. A chat keeps its first listing, since a changed
 * prompt would invalidate the provider's cache. Reminders mention what the user has changed since.
 */
export async function buildProjectShelf(projectPath: string | undefined, chatId?: string): Promise<string> {
  if (!projectPath) return UNKNOWN;
  // The path is part of the key, so a chat whose project changes gets a new listing. Without a
  // chat id there is no key, and nothing is kept.
  const key = chatId && `${chatId} ${projectPath}`;
  const known = key && shelves.get(key);
  if (known) return known;
  try {
    const shelf = describe(await window.hostAPI.studioListContext(projectPath), projectPath);
    // Only a successful listing is stored. After a failure, the chat's next turn asks the host
    // again.
    if (key) shelves.set(key, shelf);
    return shelf;
  } catch {
    return UNKNOWN;
  }
}

function describe(listing: StudioContextListing, projectPath: string): string {
  let isCut = false;
  const group = (title: string, kind: "documents" | "fromChats" | "madeHere") => {
    const entries = listing[kind].slice(0, MOST_SHOWN);
    // The host may send fewer entries than it counted, so its total goes first and the length of
    // the list is the fallback. With 31 documents, 24 are listed under "24 of 31, newest first".
    const total = listing.totals?.[kind] ?? listing[kind].length;
    // One cut group is enough to set this. The groups must be described before the flag is read at
    // the end of the array below.
    isCut ||= total > entries.length;
    const count = total > entries.length ? `${entries.length} of ${total}, newest first` : total;
    const lines = entries.map((entry) => describeEntry(entry, projectPath));
    return [`${title} (${count}):`, ...(lines.length > 0 ? lines : ["- (none)"])].join("\n");
  };
  return [
    group("Documents in the workspace folder", "documents"),
    group("Copies of files attached in chats", "fromChats"),
    group("Made here for the user (.vantre/artifacts/)", "madeHere"),
    WHERE_TO_WRITE,
    ...(listing.programs ? [`For making documents, this machine has: ${listing.programs}.`] : []),
    isCut ? `${IS_CUT} ${A_GLANCE}` : A_GLANCE,
  ].join("\n\n");
}

function describeEntry({ name, path, updatedAt }: ShelfEntry, projectPath: string): string {
  // Both paths get forward slashes, and the folder gets exactly one at its end. So "C:\work\app\"
  // becomes "C:/work/app/", and a file in "C:/work/app2" doesn't count as inside it.
  const folder = `${projectPath.replaceAll("\\", "/").replace(/\/+$/, "")}/`;
  const file = path.replaceAll("\\", "/");
  const place = file.startsWith(folder) ? file.slice(folder.length) : file;
  const date = new Date(updatedAt);
  // An unreadable date is left out, since toISOString would throw and lose the whole listing. The
  // day is in UTC.
  const day = Number.isNaN(date.getTime()) ? "" : `, ${date.toISOString().slice(0, 10)}`;
  // A file name can contain line breaks, which would otherwise look like new lines or headings of
  // the prompt.
  return inOneLine(`- ${name}${place === name ? "" : ` (${place})`}${day}`);
}
