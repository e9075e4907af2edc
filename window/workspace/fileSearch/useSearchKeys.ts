import type { RefObject } from "react";
import { isKeyForText, useShortcut } from "../../keyboard";
import { useWindowEvent } from "../../kit";
import type { SearchMode } from "./runSearch";

interface SearchActions {
  show: (mode: SearchMode | undefined) => void;
  toggleCase: () => void;
  toggleRegex: () => void;
}

/** The shortcuts of the file search. They work while its panel is open and the user isn't typing elsewhere. */
export function useSearchKeys(panel: RefObject<HTMLElement | null>, actions: SearchActions): void {
  useWindowEvent("focus-file-search", (detail) => actions.show(detail?.mode));
  const unlessElsewhere = (toggle: () => void) => (event: KeyboardEvent) => {
    const isOpen = panel.current?.closest("[inert], [hidden]") === null;
    if (!isOpen || (isKeyForText(event) && !panel.current?.contains(event.target as Node))) return false;
    toggle();
  };
  useShortcut("toggleCaseSensitive", unlessElsewhere(actions.toggleCase));
  useShortcut("toggleRegex", unlessElsewhere(actions.toggleRegex));
}
