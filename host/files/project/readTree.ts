import { ProjectTree } from "./projectTree";

/** The tree of a folder that isn't in an open project, as text. */
export const readTree = (path: string): Uint8Array => new ProjectTree(path, null).toText(path);
