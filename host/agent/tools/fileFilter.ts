import { EARLIER_VERSIONS } from "../../disk/keepVersion";
import { library } from "../../system/library";

export interface FileFilter {
  /** the conditions that ripgrep checks itself */
  args: string[];
  /** checks the conditions that ripgrep can't */
  accepts(path: string): boolean;
}

/**
 * Chooses files by globs. Those that begin with "!" leave files out and are passed on to ripgrep. The others aren't
 * passed on as `--glob`, since ripgrep would then find ignored files too. Earlier versions of documents are left out,
 * since they would look like present ones, unless a glob or one of the searched folders names them.
 */
export function fileFilter(globs: string[], folders: string[]): FileFilter {
  const wanted = globs.filter((glob) => !glob.startsWith("!")).map((glob) => glob.replace(/^\.\//, ""));
  const leftOut = globs.filter((glob) => glob.startsWith("!"));
  if (![...wanted, ...folders].some((path) => path.includes(EARLIER_VERSIONS)))
    leftOut.push(`!${EARLIER_VERSIONS}`);
  const args = leftOut.map((glob) => `--glob=${glob}`);
  const names = wanted.map((glob) => glob.replace(/^\*\*\//, ""));
  if (!wanted.length || names.includes("**") || names.includes("*")) return { args, accepts: () => true };
  if (names.every((name) => !name.includes("/")))
    return {
      args: [...args, ...names.map((name) => `--type-add=wanted:${name}`), "--type=wanted"],
      accepts: () => true,
    };
  const fits = library("picomatch")(wanted, { dot: true });
  const begins = folders.map((folder) => (folder.endsWith("/") ? folder : `${folder}/`));
  const accepts = (path: string) =>
    fits(path) || begins.some((begin) => path.startsWith(begin) && fits(path.slice(begin.length)));
  return { args, accepts };
}
