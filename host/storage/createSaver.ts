import { type ReplaceOptions, replaceFile } from "./replaceFile";

/** The writes that haven't ended, of every file. */
const underWay = new Set<Promise<void>>();

/** Resolves when nothing is being written any more; the process may end then. */
export async function allSaved(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}

/**
 * Makes a function that writes the present `content` to a file. Calls that come during a write share the next one.
 * Whoever awaits a call can rely on the file holding all changes made before it.
 */
export function createSaver(
  path: string,
  content: () => string | Uint8Array,
  options?: ReplaceOptions,
): () => Promise<void> {
  let last: Promise<void> = Promise.resolve();
  let notBegun: Promise<void> | undefined;
  return () => {
    if (notBegun) return notBegun;
    const write = last
      .catch(() => {})
      .then(() => {
        notBegun = undefined;
        return replaceFile(path, content(), options);
      });
    notBegun = last = write;
    underWay.add(write);
    write.catch(() => {}).finally(() => underWay.delete(write));
    return write;
  };
}
