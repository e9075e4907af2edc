import { useFileBrowserStore } from "../../files";

/** Picks the files for the chat, or puts them back when all of them are picked. */
export const toggleResults = (paths: string[]): void =>
  useFileBrowserStore.getState().toggleMultipleFiles(paths);
