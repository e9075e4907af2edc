import { type RefObject, useEffect, useRef } from "react";
import { resolvePlatform } from "../../core";
import { hasOwnSearch } from "./hasOwnSearch";
import type { SearchMode } from "./runSearch";

interface SearchActions {
  show: (mode: SearchMode | undefined) => void;
  toggleCase: () => void;
  toggleRegex: () => void;
}

/** The keys of the file search, which work wherever the focus is as long as its panel is open. */
export function useSearchKeys(panel: RefObject<HTMLElement | null>, actions: SearchActions): void {
  const latest = useRef(actions);
  latest.current = actions;
  useEffect(() => {
    const show = (event: Event) =>
      latest.current.show((event as CustomEvent<{ mode?: SearchMode }>).detail?.mode);
    const press = (event: KeyboardEvent) => {
      const isOpen = panel.current?.closest("[inert], [hidden]") === null;
      const hasModifier = resolvePlatform() === "darwin" ? event.metaKey : event.ctrlKey;
      if (!isOpen || !hasModifier || event.altKey || hasOwnSearch(event)) return;
      const toggle = { i: latest.current.toggleCase, r: latest.current.toggleRegex }[event.key.toLowerCase()];
      if (!toggle) return;
      event.preventDefault();
      toggle();
    };
    window.addEventListener("focus-file-search", show);
    window.addEventListener("keydown", press);
    return () => {
      window.removeEventListener("focus-file-search", show);
      window.removeEventListener("keydown", press);
    };
  }, [panel]);
}
