import { findOpenElsewhere, OFFICE_DOCUMENT } from "../../disk/documents";
import { isInside } from "../../disk/followLinks";
import { isDocument } from "../../fileChanges/keepUsersVersion";
import type { ChangedFile } from "./changedFiles";
import type { NamedFolders } from "./namedFolders";
import { JUST_NOW_MS } from "./savedTexts";
import { dateOf } from "./scanFiles";

/** A file that has changed while a command ran. */
export interface FoundChange extends ChangedFile {
  /** who has changed it; with "either", that can't be told */
  changer: "command" | "user" | "either";
  /** whether the user has it open in another program */
  isOpen: boolean;
  /** see the function of this name */
  isDocument: boolean;
  /** whether it's so surely the command's work that the review may take it back */
  isForReview: boolean;
}

/** A command that took no longer has made all changes itself. */
const MOMENT_MS = 3000;
/** Programs write several files within this time, and a user saves one after another. */
const AT_ONCE_MS = 1000;

/**
 * Tells who has changed each file. What was saved in Vantre isn't among `files`. But during a slow command, the user may
 * also have saved something in another program:
 * - Files that have changed at once are the command's work, and so is each that the command or its script names.
 * - But what the user has open in an office program is theirs, also if it's named: a PDF can be made of it meanwhile.
 * - Any other file is the user's, such as a letter that they write while packages are installed.
 * - But if its folder or ending is named, it can be either's: slow scripts write one picture after another.
 *   New letters and tables are the command's even then.
 */
export async function findChangers(
  files: readonly ChangedFile[],
  folder: string,
  { began, ended }: { began: number; ended: number },
  { isNamed, mayBeMeant }: Pick<NamedFolders, "isNamed" | "mayBeMeant">,
): Promise<FoundChange[]> {
  const dates = files.flatMap(({ is }) => (is ? dateOf(is) : []));
  const isAlone = (date: number) => dates.filter((other) => Math.abs(other - date) < AT_ONCE_MS).length === 1;
  function changerOf({ filePath, before, is }: ChangedFile, isOpen: boolean): FoundChange["changer"] {
    if (ended - began <= MOMENT_MS || !is || !isAlone(dateOf(is))) return "command";
    if (isOpen && dateOf(is) < ended - JUST_NOW_MS) return "user";
    if (isNamed(filePath)) return "command";
    if (!mayBeMeant(filePath)) return "user";
    return !before && OFFICE_DOCUMENT.test(filePath) ? "command" : "either";
  }
  const roots = new Map<string, Promise<string | undefined>>();
  const open = new Set(await findOpenElsewhere(files.map(({ filePath }) => filePath)));
  const found: FoundChange[] = [];
  for (const file of files) {
    const { filePath, before, isItsWork } = file;
    const isOpen = open.has(filePath);
    const changer = changerOf(file, isOpen);
    const isKept = await isDocument(filePath, roots);
    // Elsewhere, the user can have downloaded a new file meanwhile, or the command has updated another repository.
    const isMeant = isInside(filePath, folder) || isNamed(filePath) || (before !== null && isKept);
    const isForReview = isItsWork && changer !== "user" && isMeant;
    found.push({ ...file, changer, isOpen, isDocument: isKept, isForReview });
  }
  return found;
}
