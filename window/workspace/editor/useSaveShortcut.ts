import type { RefObject } from "react";
import { usePaneLayoutStore } from "../../core";
import { useShortcut } from "../../keyboard";
import type { OpenFile } from "./openFiles/OpenFile";

/** Saves the file of the active pane, wherever the focus is. If that fails, the focus goes to the notice that says why. */
export function useSaveShortcut(
  paneId: string,
  file: OpenFile | null,
  notice?: RefObject<HTMLElement | null>,
): void {
  const save = async () => {
    if (!(await file?.save())) notice?.current?.focus();
  };
  useShortcut("save", file && (() => usePaneLayoutStore.getState().activePaneId === paneId && void save()));
}
