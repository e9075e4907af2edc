import { resolvePlatform } from "../../../core";

/** Prompts name files with slashes on every system. */
export const toPromptPath = (path: string): string =>
  resolvePlatform() === "win32" ? path.replaceAll("\\", "/") : path;
