import { usePaneLayoutStore } from "../../core";
import { useShortcut } from "../../keyboard";
import type { OpenFile } from "./openFiles/OpenFile";

/** The file of the active pane is saved wherever the focus is. */
export function useSaveShortcut(paneId: string, file: OpenFile | null): void {
  useShortcut(
    "save",
    file && (() => usePaneLayoutStore.getState().activePaneId === paneId && void file.save()),
  );
}
