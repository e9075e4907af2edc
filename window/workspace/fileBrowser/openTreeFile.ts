import { openPathFromPill } from "../../transcript";

/** Opens a file of the project where it belongs: in the editor, in a page of its own, or in the system's program. */
export const openTreeFile = (path: string): void => void openPathFromPill(path, false, null);
