import { useEffect, useRef } from "react";

interface DropdownKeys {
  rowCount: number;
  /** -1 for none */
  selectedIndex: number;
  onSelectionChange(index: number): void;
  onSelect(index: number): void;
  onClose(): void;
}

/** The open dropdown has its keys before anything else in the window, the editor that it belongs to included. */
export function useDropdownKeys(dropdown: DropdownKeys): void {
  const current = useRef(dropdown);
  current.current = dropdown;
  useEffect(() => {
    const takeKey = (event: KeyboardEvent) => {
      if (event.isComposing) return;
      const { rowCount, selectedIndex, onSelectionChange, onSelect, onClose } = current.current;
      const move = (index: number) => rowCount > 0 && onSelectionChange(index);
      if (event.key === "ArrowDown") move((selectedIndex + 1) % rowCount);
      else if (event.key === "ArrowUp") move(selectedIndex > 0 ? selectedIndex - 1 : rowCount - 1);
      else if (event.key === "Enter" || event.key === "Tab") {
        if (selectedIndex >= 0 && selectedIndex < rowCount) onSelect(selectedIndex);
      } else if (event.key === "Escape") onClose();
      else return;
      event.preventDefault();
      event.stopPropagation();
    };
    window.addEventListener("keydown", takeKey, true);
    return () => window.removeEventListener("keydown", takeKey, true);
  }, []);
}
