import { useFileBrowserStore } from "../../files";

/** Selects the files for the chat, or deselects them if all of them are selected. */
export const toggleResults = (paths: string[]): void =>
  useFileBrowserStore.getState().toggleMultipleFiles(paths);
