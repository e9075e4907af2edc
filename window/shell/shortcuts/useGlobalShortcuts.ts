import { useEffect } from "react";
import { flushSync } from "react-dom";
import { raise } from "../../bridge";
import { useGlobalStore } from "../../core";
import { useReviewListPlace } from "../../edits";
import { isKeyForText, modifierKey, useShortcut } from "../../keyboard";
import { dictationController } from "../../voice";
import { useLayoutStore } from "../layout/layoutStore";

/** How long the modifier key must be held before the cheat sheet appears. */
const CHEAT_SHEET_MS = 3000;

/** How long the side panel needs to open for the first time. */
const PANEL_OPEN_MS = 200;

const searchFiles = (mode: "all" | "filename" | "content") => () => {
  // The studio has no files panel.
  if (useGlobalStore.getState().workspaceMode === "studio") return false;
  const focus = () => raise("focus-file-search", { mode });
  flushSync(() => {
    useReviewListPlace.setState({ isSearching: true });
    useLayoutStore.getState().showTopPanel("folder");
  });
  // Focuses the field at once, or the first letters would go to the previously focused element.
  focus();
  if (!document.activeElement?.closest("search")) setTimeout(focus, PANEL_OPEN_MS);
};

/**
 * Selects the text that was clicked last, such as a reply or a document's preview. The browser would select the whole
 * window with its menus.
 */
function selectText(event: KeyboardEvent): boolean {
  const selection = getSelection();
  const clicked = selection?.anchorNode;
  const element = clicked instanceof Element ? clicked : clicked?.parentElement;
  const text = element?.closest(".markdown-content");
  if (!text || isKeyForText(event)) return false;
  selection?.selectAllChildren(text);
  return true;
}

/** The shortcuts of the workspace, and the cheat sheet that appears while the modifier key is held. */
export function useGlobalShortcuts(showCheatSheet: (isVisible: boolean) => void): void {
  useShortcut("searchFiles", searchFiles("all"));
  useShortcut("fileNameSearch", searchFiles("filename"));
  useShortcut("contentSearch", searchFiles("content"));
  useShortcut("modelPicker", () => raise("open-model-picker"));
  useShortcut("cycleMode", () => raise("cycle-workflow-mode"));
  useShortcut("selectAll", selectText);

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
    // A click or zoom while the key is held isn't a request for the cheat sheet. If the sheet is already open, the
    // wheel scrolls it.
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
