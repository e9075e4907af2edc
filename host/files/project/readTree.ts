import { ProjectTree } from "./projectTree";

/** Reads the tree of a folder's files once, without following later changes. Returns it as text. */
export const readTree = (path: string): Uint8Array => new ProjectTree(path, null).toText(path);
