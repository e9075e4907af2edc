import { useEffect } from "react";
import { resolvePlatform } from "../../core";

/** How long the modifier key is held alone until the cheat sheet shows. */
const CHEAT_SHEET_MS = 3000;

const raise = (name: string) => window.dispatchEvent(new CustomEvent(name));

/** What each key does together with the platform's modifier, in the order in which they are tried. */
const SHORTCUTS: { matches: (event: KeyboardEvent) => boolean; run: () => void }[] = [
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
        if (!event.repeat) timer = setTimeout(() => showCheatSheet(true), CHEAT_SHEET_MS);
        return;
      }
      if (!(isMac ? event.metaKey : event.ctrlKey)) return;
      release();
      const shortcut = SHORTCUTS.find(({ matches }) => matches(event));
      if (!shortcut) return;
      event.preventDefault();
      shortcut.run();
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
