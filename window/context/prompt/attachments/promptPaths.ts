import { resolvePlatform } from "../../../core";

/** Prompts name files with slashes on every system. */
export const toPromptPath = (path: string): string =>
  resolvePlatform() === "win32" ? path.replaceAll("\\", "/") : path;

/** A file's name can hold line breaks, and what follows them would pass for the prompt's own words. */
export const inOneLine = (name: string): string => name.replace(/[\p{Cc}\u2028\u2029]+/gu, " ");
