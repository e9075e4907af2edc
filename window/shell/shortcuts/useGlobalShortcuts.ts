import { useEffect } from "react";
import { flushSync } from "react-dom";
import { raise } from "../../bridge";
import { useGlobalStore } from "../../core";
import { modifierKey, useShortcut } from "../../keyboard";
import { dictationController } from "../../voice";
import { useLayoutStore } from "../layout/layoutStore";

/** How long the modifier key is held alone until the cheat sheet shows. */
const CHEAT_SHEET_MS = 3000;

/** So long the side panel needs to open for the first time. */
const PANEL_OPEN_MS = 200;

const searchFiles = (mode: "all" | "filename" | "content") => () => {
  // The studio has no panel of files.
  if (useGlobalStore.getState().workspaceMode === "studio") return false;
  const focus = () => raise("focus-file-search", { mode });
  flushSync(() => useLayoutStore.getState().showTopPanel("folder"));
  // At once, or the first letters would go to whatever had the keyboard.
  focus();
  if (!document.activeElement?.closest("search")) setTimeout(focus, PANEL_OPEN_MS);
};

/** The keys of the workspace, and the cheat sheet of all keys for who holds the modifier. */
export function useGlobalShortcuts(showCheatSheet: (isVisible: boolean) => void): void {
  useShortcut("searchFiles", searchFiles("all"));
  useShortcut("fileNameSearch", searchFiles("filename"));
  useShortcut("contentSearch", searchFiles("content"));
  useShortcut("modelPicker", () => raise("open-model-picker"));
  useShortcut("cycleMode", () => raise("cycle-workflow-mode"));

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const release = () => {
      clearTimeout(timer);
      showCheatSheet(false);
    };
    const press = ({ key, repeat }: KeyboardEvent) => {
      if (key !== modifierKey()) release();
      else if (!repeat)
        timer = setTimeout(() => showCheatSheet(!dictationController.isListening()), CHEAT_SHEET_MS);
    };
    const lift = ({ key }: KeyboardEvent) => key === modifierKey() && release();

    window.addEventListener("keydown", press, { capture: true });
    window.addEventListener("keyup", lift, { capture: true });
    // Someone who clicks or zooms with the key held knows what they are doing. The sheet itself scrolls.
    const giveUp = () => clearTimeout(timer);
    window.addEventListener("pointerdown", release, { capture: true });
    window.addEventListener("wheel", giveUp, { capture: true, passive: true });
    window.addEventListener("blur", release);
    return () => {
      release();
      window.removeEventListener("keydown", press, { capture: true });
      window.removeEventListener("keyup", lift, { capture: true });
      window.removeEventListener("pointerdown", release, { capture: true });
      window.removeEventListener("wheel", giveUp, { capture: true });
      window.removeEventListener("blur", release);
    };
  }, [showCheatSheet]);
}
