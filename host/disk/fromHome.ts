import { homedir } from "node:os";

/** Reads "~" at a path's start as shells do. */
export const fromHome = (path: string): string => path.replace(/^~(?=$|[/\\])/, homedir());
