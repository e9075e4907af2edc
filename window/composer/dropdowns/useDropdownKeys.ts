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
      const isChosen = selectedIndex >= 0 && selectedIndex < rowCount;
      if (event.key === "Escape") onClose();
      // Without a row to choose, the keys mean what they mean without the list.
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
