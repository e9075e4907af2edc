import { type ChangedFile, dateOf } from "./changedFiles";
import type { NamedFolders } from "./namedFolders";

/** Who has changed a file while a command ran. With "either", that can't be told. */
export type Changer = "command" | "user" | "either";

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
 */
export function findChangers(
  files: readonly ChangedFile[],
  tookMs: number,
  { isNamed, mayBeMeant }: Pick<NamedFolders, "isNamed" | "mayBeMeant">,
  open: ReadonlySet<ChangedFile>,
): Map<ChangedFile, Changer> {
  const dates = files.flatMap(({ is }) => (is ? dateOf(is) : []));
  const isAlone = (date: number) => dates.filter((other) => Math.abs(other - date) < AT_ONCE_MS).length === 1;
  return new Map(
    files.map((file) => {
      const { filePath, is } = file;
      if (tookMs <= MOMENT_MS || !is || !isAlone(dateOf(is))) return [file, "command"];
      if (open.has(file)) return [file, "user"];
      if (isNamed(filePath)) return [file, "command"];
      return [file, mayBeMeant(filePath) ? "either" : "user"];
    }),
  );
}
