import { useShortcut } from "../../keyboard";
import { revertFile } from "../review/decide";
import { reviewOf } from "../review/reviewChangesStore";
import { acceptAndGoOn, showFile } from "./showFile";

/** The keyboard shortcuts that move through a review's files and decide on the selected one. */
export function useReviewKeys(chatId: string): void {
  const step = (by: -1 | 1) => {
    const { entries, selectedPath } = reviewOf(chatId);
    const place = entries.findIndex(({ filePath }) => filePath === selectedPath);
    const next = entries[place < 0 ? 0 : place + by];
    if (!next) return false;
    showFile(chatId, next.filePath);
  };
  const onSelected = (act: (chatId: string, path: string) => unknown) => () => {
    const { selectedPath } = reviewOf(chatId);
    if (!selectedPath) return false;
    void act(chatId, selectedPath);
  };
  useShortcut("scrollToPrevious", () => step(-1));
  useShortcut("scrollToNext", () => step(1));
  useShortcut("acceptHighlighted", onSelected(acceptAndGoOn));
  useShortcut("revertHighlighted", onSelected(revertFile));
}
