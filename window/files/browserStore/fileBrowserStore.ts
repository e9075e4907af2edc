import { create } from "zustand";
import { devtools } from "zustand/middleware";
import { createEditActions } from "./editActions";
import { type FileBrowserState, initialFileBrowserData } from "./fileBrowserState";
import { createSelectionActions } from "./selectionActions";
import { createTreeActions } from "./treeActions";

/** The tree of the open project, and the file selection of the visible chat. */
export const useFileBrowserStore = create<FileBrowserState>()(
  devtools(
    (set, get) => ({
      ...initialFileBrowserData(),
      ...createTreeActions(set, get),
      ...createEditActions(set, get),
      ...createSelectionActions(set, get),
    }),
    { name: "fileBrowser", enabled: import.meta.env.DEV },
  ),
);
