import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { hostText } from "../../../contract";
import { MADE_HERE } from "../../disk/documents";
import { EARLIER_VERSIONS, keepVersion, versionsOf } from "../../disk/keepVersion";
import { isBinary } from "../../disk/textEncoding";
import type { TellUser } from "../../windows/tellUser";
import type { Note } from "./describeForModel";
import type { FoundChange } from "./findChangers";
import type { MadeDocuments } from "./madeDocuments";
import type { ReplacedFile } from "./replacedFiles";
import type { LostSave } from "./savedTexts";
import { dateOf, type State } from "./scanFiles";

const WEB_PAGE = /\.html?$/i;

/** The name of a version ends like this if another chat has made it. */
const OF_CHAT = " (other chat)";

interface Context {
  madeDocuments: MadeDocuments;
  tellUser: TellUser;
  isNamed(path: string): boolean;
  /** files over which the command has moved others */
  replaced: readonly ReplacedFile[];
  chatId?: string;
  /** files of which the review brings back what they held */
  restorable: readonly FoundChange[];
}

/** Whether nothing is lost with a replaced file: the review has a program's texts, and pictures can be the same. */
async function isNoLoss({ filePath, before }: FoundChange): Promise<boolean> {
  if (!before || !isBinary(before)) return true;
  const present = await readFile(filePath).catch(() => null);
  return present?.equals(before) === true;
}

/**
 * Keeps documents of the user and of other chats as they were before a command has changed or deleted them, unless the
 * review brings them back. Tells the user of what they had written themselves. Returns what the model is to know.
 */
export async function keepLostWork(
  files: readonly FoundChange[],
  lostSaves: readonly LostSave[],
  { madeDocuments, tellUser, isNamed, replaced, chatId, restorable }: Context,
): Promise<Note[]> {
  const notes: Note[] = [];
  const made = madeDocuments.madePaths();
  const toTell: { filePath: string; name: string; version: string; path: string }[] = [];

  /** A file that was only moved has kept its state. */
  const states = new Set(files.map(({ is }) => is));
  const replacedPaths = new Set(replaced.map(({ filePath }) => filePath));

  /** Tells whose work gets lost with what the document held before, if it's anybody's. */
  async function findLoss(file: FoundChange, was: State): Promise<Note[0] | undefined> {
    const { filePath, is } = file;
    if (restorable.includes(file)) return undefined;
    // A program that builds a website writes hundreds of pages, which the command doesn't name.
    if (WEB_PAGE.test(filePath) && !filePath.includes(MADE_HERE) && !isNamed(filePath)) return undefined;
    if (!is) {
      if (states.has(was)) return undefined;
      // What a chat has made and deleted again isn't under review, though the user may have corrected it.
      if (madeDocuments.isOfUser(filePath, was) && made.has(filePath)) return "ofUser";
      return replacedPaths.has(filePath) ? "replaced" : undefined;
    }
    if (madeDocuments.isOfUser(filePath, was)) return "ofUser";
    // Once the user has worked on a document, their work can also be in what agents have written since.
    const making = madeDocuments.makingOf(was);
    // If they have renamed it in another program, its versions still lie where it was.
    const versions = await Promise.all([filePath, making?.path || filePath].map(versionsOf));
    if (versions.flat().length > 0) return "ofUser";
    return chatId && making?.chatId && making.chatId !== chatId ? "ofOtherChat" : undefined;
  }

  for (const { filePath, content, savedAt } of lostSaves) {
    const version = await keepVersion(filePath, content, savedAt);
    notes.push(["savedMeanwhile", version.path]);
    toTell.push({ ...version, filePath });
  }
  for (const file of files) {
    const { filePath, was, before, changer, isDocument } = file;
    const loss = isDocument && was && before && (await findLoss(file, was));
    if (!loss) continue;
    const version = await keepVersion(filePath, before, dateOf(was), loss === "ofOtherChat" ? OF_CHAT : "");
    // If the user may have saved the document, only the model can know whether the command has written it after all.
    const isSure = changer === "command";
    notes.push([isSure ? loss : "beforePerhapsUsers", version.path]);
    if (isSure && madeDocuments.isOfUser(filePath, was) && loss === "ofUser")
      toTell.push({ ...version, filePath });
  }

  const known = new Map(files.map((file) => [file.filePath, file]));
  for (const { filePath, was, content } of replaced) {
    const file = known.get(filePath);
    if (file && (file.isDocument || (await isNoLoss(file)))) continue;
    notes.push(["replaced", (await keepVersion(filePath, content, dateOf(was))).path]);
  }

  const [first] = toTell;
  if (!first) return notes;
  const several = { number: toTell.length, folder: EARLIER_VERSIONS };
  const ofFirst = existsSync(first.filePath) ? "versionKept" : "deletedKept";
  const notice = toTell.length > 1 ? hostText("versionsKept", several) : hostText(ofFirst, first);
  tellUser(notice, undefined, first.path);
  return notes;
}
