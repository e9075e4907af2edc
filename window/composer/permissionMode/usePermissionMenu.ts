import { type RefObject, useEffect, useRef, useState } from "react";
import { PERMISSION_MODE_ORDER, type PermissionMode } from "../../../contract";

export interface PermissionMenuState {
  isOpen: boolean;
  /** the entry that was reached with the keyboard, if any */
  highlighted: PermissionMode | null;
  toggle(): void;
  close(): void;
  /** highlights the next or previous mode, starting from the current one */
  move(by: 1 | -1): void;
  choose(mode: PermissionMode): void;
  chooseHighlighted(): void;
  /** switches to the mode after the current one */
  chooseNext(): void;
  /** the menu and its button; a click outside closes the menu */
  area: RefObject<HTMLDivElement | null>;
}

const stepFrom = (mode: PermissionMode, by: number): PermissionMode =>
  PERMISSION_MODE_ORDER[
    (PERMISSION_MODE_ORDER.indexOf(mode) + by + PERMISSION_MODE_ORDER.length) % PERMISSION_MODE_ORDER.length
  ];

/** The state of the menu. It's shared with the editor, which keeps the focus and handles the menu's keys. */
export function usePermissionMenu(
  current: PermissionMode,
  setMode: (mode: PermissionMode) => void,
): PermissionMenuState {
  const [isOpen, setOpen] = useState(false);
  const [highlighted, setHighlighted] = useState<PermissionMode | null>(null);
  const area = useRef<HTMLDivElement>(null);

  const show = (open: boolean) => {
    setOpen(open);
    setHighlighted(null);
  };
  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: MouseEvent) => {
      if (!area.current?.contains(target as Node)) setOpen(false);
    };
    document.addEventListener("mousedown", closeOutside);
    return () => document.removeEventListener("mousedown", closeOutside);
  }, [isOpen]);

  const choose = (mode: PermissionMode) => {
    setMode(mode);
    show(false);
  };
  return {
    isOpen,
    highlighted,
    area,
    toggle: () => show(!isOpen),
    close: () => show(false),
    move: (by) => setHighlighted(stepFrom(highlighted ?? current, by)),
    choose,
    chooseHighlighted: () => choose(highlighted ?? current),
    chooseNext: () => choose(stepFrom(current, 1)),
  };
}
