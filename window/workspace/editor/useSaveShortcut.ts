import { useEffect } from "react";
import { usePaneLayoutStore } from "../../core";
import type { OpenFile } from "./openFiles/OpenFile";

/** The file of the active pane is saved wherever the focus is; the browser never offers to save the page. */
export function useSaveShortcut(paneId: string, file: OpenFile | null): void {
  useEffect(() => {
    const save = (event: KeyboardEvent) => {
      if (event.key.toLowerCase() !== "s" || !(event.ctrlKey || event.metaKey) || event.altKey) return;
      // There Ctrl+S is a key of the running program.
      if (event.ctrlKey && event.target instanceof Element && event.target.closest(".xterm")) return;
      event.preventDefault();
      if (!file || usePaneLayoutStore.getState().activePaneId !== paneId) return;
      event.stopPropagation();
      void file.save();
    };
    window.addEventListener("keydown", save, { capture: true });
    return () => window.removeEventListener("keydown", save, { capture: true });
  }, [paneId, file]);
}
