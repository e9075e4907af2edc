/*
 * Selects a file of a review, unfolds it and scrolls to it, and moves on when the selected file is
 * accepted. One pending scroll is shared by all reviews, so a new one cancels the last.
 */
import { scrollIntoViewWithRetry } from "../../kit";
import { acceptFile } from "../review/decide";
import { changeReview, fold, reviewOf } from "../review/reviewChangesStore";

let cancelScroll: (() => void) | undefined;

export function showFile(chatId: string, path: string): void {
  changeReview(chatId, { selectedPath: path });
  fold(chatId, [path], false);
  cancelScroll?.();
  const frame = requestAnimationFrame(() => {
    const block = document.querySelector(`[data-block-id="${CSS.escape(path)}"]`);
    if (block) cancelScroll = scrollIntoViewWithRetry(block);
  });
  // Until the frame runs, this cancels the frame; after that, the variable holds the way to stop
  // the scrolling itself.
  cancelScroll = () => cancelAnimationFrame(frame);
}

/** Accepts a file. If it was selected, the next unfinished file is selected. */
export function acceptAndGoOn(chatId: string, path: string): Promise<void> {
  const { entries, selectedPath } = reviewOf(chatId);
  if (selectedPath === path) {
    const place = entries.findIndex(({ filePath }) => filePath === path);
    // The files after this one come first, then those before it: with a, b and c, accepting b
    // looks at c, then a.
    const others = [...entries.slice(place + 1), ...entries.slice(0, place)];
    const next = others.find(({ completed }) => !completed);
    if (next) showFile(chatId, next.filePath);
    else changeReview(chatId, { selectedPath: null });
  }
  return acceptFile(chatId, path);
}
