import { useEffect } from "react";
import { resolvePlatform, useGlobalStore } from "../../core";
import { isInTerminal } from "../../panels";
import { dictationController } from "../../voice";
import { hasOwnSearch } from "../../workspace";
import { useLayoutStore } from "../layout/layoutStore";

/** How long the modifier key is held alone until the cheat sheet shows. */
const CHEAT_SHEET_MS = 3000;

/** The side panel needs so long to open, and then the search in it can take the focus. */
const PANEL_OPEN_MS = 200;

const raise = (name: string, detail?: object) => window.dispatchEvent(new CustomEvent(name, { detail }));

/** The studio has no panel of files. */
const canSearchFiles = (event: KeyboardEvent) =>
  useGlobalStore.getState().workspaceMode !== "studio" && !hasOwnSearch(event);

function searchFiles(mode: "all" | "filename" | "content"): void {
  useLayoutStore.getState().showTopPanel("folder");
  setTimeout(() => raise("focus-file-search", { mode }), PANEL_OPEN_MS);
}

/** What each key does together with the platform's modifier. */
const SHORTCUTS: { matches: (event: KeyboardEvent) => boolean; run: (event: KeyboardEvent) => void }[] = [
  { matches: (event) => event.key === "f" && canSearchFiles(event), run: () => searchFiles("all") },
  {
    matches: (event) => event.key.toLowerCase() === "e" && canSearchFiles(event),
    run: ({ shiftKey }) => searchFiles(shiftKey ? "content" : "filename"),
  },
  {
    matches: ({ key, shiftKey }) => shiftKey && (key === "?" || key === "/"),
    run: () => raise("open-model-picker"),
  },
  { matches: ({ key, shiftKey }) => !shiftKey && key === ".", run: () => raise("cycle-workflow-mode") },
  {
    matches: ({ key, shiftKey, altKey }) => !shiftKey && !altKey && key === ",",
    run: () => raise("open-settings"),
  },
];

/** The keys that work wherever the focus is, and the cheat sheet of all keys for who holds the modifier. */
export function useGlobalShortcuts(showCheatSheet: (isVisible: boolean) => void): void {
  useEffect(() => {
    const isMac = resolvePlatform() === "darwin";
    const modifier = isMac ? "Meta" : "Control";
    let timer: ReturnType<typeof setTimeout> | undefined;
    const release = () => {
      clearTimeout(timer);
      showCheatSheet(false);
    };

    const press = (event: KeyboardEvent) => {
      if (event.key === modifier) {
        if (!event.repeat)
          timer = setTimeout(() => showCheatSheet(!dictationController.isListening()), CHEAT_SHEET_MS);
        return;
      }
      if (!(isMac ? event.metaKey : event.ctrlKey)) return;
      release();
      // With Ctrl, every key may mean something to the program in a terminal.
      if (!isMac && isInTerminal(event)) return;
      const shortcut = SHORTCUTS.find(({ matches }) => matches(event));
      if (!shortcut) return;
      event.preventDefault();
      shortcut.run(event);
    };
    const lift = (event: KeyboardEvent) => event.key === modifier && release();

    window.addEventListener("keydown", press, { capture: true });
    window.addEventListener("keyup", lift, { capture: true });
    // Someone who clicks with the key held knows what they are doing.
    window.addEventListener("pointerdown", release, { capture: true });
    window.addEventListener("blur", release);
    return () => {
      release();
      window.removeEventListener("keydown", press, { capture: true });
      window.removeEventListener("keyup", lift, { capture: true });
      window.removeEventListener("pointerdown", release, { capture: true });
      window.removeEventListener("blur", release);
    };
  }, [showCheatSheet]);
}
