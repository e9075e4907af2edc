import { homedir } from "node:os";

/** Replaces "~" at a path's start with the home folder, as shells do. */
export const fromHome = (path: string): string => path.replace(/^~(?=$|[/\\])/, homedir);
