import { type ReplaceOptions, replaceFile } from "./replaceFile";

/**
 * Keeps a file equal to something that lives in memory. Writes follow one another; calls that come
 * during a write share the next one. A call's promise resolves when the file holds what was there to
 * save when it was made.
 */
export function createSaver(
  path: string,
  content: () => string | Uint8Array,
  options?: ReplaceOptions,
): () => Promise<void> {
  let last: Promise<void> = Promise.resolve();
  let notBegun: Promise<void> | undefined;
  return () => {
    notBegun ??= last = last
      .catch(() => {})
      .then(() => {
        notBegun = undefined;
        return replaceFile(path, content(), options);
      });
    return notBegun;
  };
}
