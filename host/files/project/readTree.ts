import { ProjectTree } from "./projectTree";

/** Returns the tree of files in a folder that isn't in an open project, as text. */
export const readTree = (path: string): Uint8Array => new ProjectTree(path, null).toText(path);
