/*
 * Turns four shortcuts into steps and decisions on a review. Each key press reads the review's
 * current state, so the handlers don't depend on the last render.
 */
import { useShortcut } from "../../keyboard";
import { revertFile } from "../review/decide";
import { reviewOf } from "../review/reviewChangesStore";
import { acceptAndGoOn, showFile } from "./showFile";

/** The keyboard shortcuts that move through a review's files and decide on the selected one. */
export function useReviewKeys(chatId: string, isActive: boolean): void {
  const step = (by: -1 | 1) => {
    const { entries, selectedPath } = reviewOf(chatId);
    const place = entries.findIndex(({ filePath }) => filePath === selectedPath);
    // Without a selection this is the first file. Before the first or after the last there is no
    // entry, and the step returns false.
    const next = entries[place < 0 ? 0 : place + by];
    if (!next) return false;
    showFile(chatId, next.filePath);
  };
  const onSelected = (act: (chatId: string, path: string) => unknown) => () => {
    const { selectedPath } = reviewOf(chatId);
    if (!selectedPath) return false;
    void act(chatId, selectedPath);
  };
  // While inactive, `false` is passed instead of a handler. The hook itself must still be called
  // on each render.
  useShortcut("scrollToPrevious", isActive && (() => step(-1)));
  useShortcut("scrollToNext", isActive && (() => step(1)));
  useShortcut("acceptHighlighted", isActive && onSelected(acceptAndGoOn));
  useShortcut("revertHighlighted", isActive && onSelected(revertFile));
}
