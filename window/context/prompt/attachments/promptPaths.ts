import { resolvePlatform } from "../../../core";

/** Prompts use forward slashes in paths on every system. */
export const toPromptPath = (path: string): string =>
  resolvePlatform() === "win32" ? path.replaceAll("\\", "/") : path;

/** Removes line breaks from a file's name. The text after them could look like a part of the prompt. */
export const inOneLine = (name: string): string => name.replace(/[\p{Cc}\u2028\u2029]+/gu, " ");
