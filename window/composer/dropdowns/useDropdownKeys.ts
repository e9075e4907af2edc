import { useEffect, useRef } from "react";

interface DropdownKeys {
  rowCount: number;
  /** -1 if no row is highlighted */
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(index: number): void;
  onClose(): void;
}

/** Handles the keys of an open dropdown, before the editor and everything else in the window gets them. */
export function useDropdownKeys(dropdown: DropdownKeys): void {
  const current = useRef(dropdown);
  current.current = dropdown;
  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      // Shift+Enter starts a new line.
      if (event.isComposing || (event.key === "Enter" && event.shiftKey)) return;
      const { rowCount, selectedIndex, onSelectionChange, onSelect, onClose } = current.current;
      const isChosen = selectedIndex >= 0 && selectedIndex < rowCount;
      if (event.key === "Escape") onClose();
      // Without rows, all other keys work as if there were no dropdown.
      else if (rowCount === 0) return;
      else if (event.key === "ArrowDown") onSelectionChange((selectedIndex + 1) % rowCount);
      else if (event.key === "ArrowUp") onSelectionChange((selectedIndex > 0 ? selectedIndex : rowCount) - 1);
      else if ((event.key === "Enter" || event.key === "Tab") && isChosen) onSelect(selectedIndex);
      else return;
      event.preventDefault();
      event.stopPropagation();
    };
    window.addEventListener("keydown", takeKey, true);
    return () => window.removeEventListener("keydown", takeKey, true);
  }, []);
}
