import { usePaneLayoutStore } from "../../core";
import { useShortcut } from "../../keyboard";
import type { OpenFile } from "./openFiles/OpenFile";

/** Saves the file of the active pane, wherever the focus is. */
export function useSaveShortcut(paneId: string, file: OpenFile | null): void {
  useShortcut(
    "save",
    file && (() => usePaneLayoutStore.getState().activePaneId === paneId && void file.save()),
  );
}
