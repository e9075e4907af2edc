import { type ReplaceOptions, replaceFile } from "./replaceFile";

const underWay = new Set<Promise<void>>();

/** Resolves when all writes have ended, so that the process can end. */
export async function allSaved(): Promise<void> {
  while (underWay.size > 0) await Promise.allSettled(underWay);
}

/**
 * Returns a function that writes the current `content` to a file. Only one write runs at a time. If the function is
 * called several times meanwhile, a single further write follows for all these calls.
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
