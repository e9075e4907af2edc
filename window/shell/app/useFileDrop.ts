/*
 * Catches drops anywhere in the document and looks for a taker for the files. A drop first passes
 * the test for text on a field, then the size limit, and then goes out as the vantre-files-dropped
 * offer. If that isn't taken, the files go one by one to the composer. Too many files, or a file
 * that the composer refuses, end in a transient error.
 */
import { useEffect } from "react";
import { offer } from "../../bridge";
import { handOverFile } from "../../composer";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { isText } from "../../keyboard";
import { useNotificationQueueStore } from "../../notices";

const MAX_DROPPED_FILES = 50;
const CHAT_ID = "composer-";
const CHAT = `[id^=${CHAT_ID}]`;

/**
 * Passes dropped files to the view that the user sees, and keeps the browser from opening them in place of the page.
 */
export function useFileDrop(): void {
  useEffect(() => {
    // Cancelling dragenter and dragover marks the page as a drop target; otherwise the browser
    // wouldn't fire drop here for files.
    const refuseNavigation = (event: DragEvent) => isTextForField(event) || event.preventDefault();
    document.addEventListener("dragover", refuseNavigation);
    document.addEventListener("dragenter", refuseNavigation);
    document.addEventListener("drop", attachDroppedFiles);
    return () => {
      document.removeEventListener("dragover", refuseNavigation);
      document.removeEventListener("dragenter", refuseNavigation);
      document.removeEventListener("drop", attachDroppedFiles);
    };
  }, []);
}

/** Text that is dropped on a field is left to the browser, which inserts it. */
const isTextForField = ({ dataTransfer, target }: DragEvent): boolean =>
  target instanceof Element && isText(target) && !dataTransfer?.types.includes("Files");

function attachDroppedFiles(event: DragEvent): void {
  if (isTextForField(event)) return;
  event.preventDefault();
  event.stopPropagation();
  const files = [...(event.dataTransfer?.files ?? [])];
  if (files.length > MAX_DROPPED_FILES) {
    logger.warn(LogCategory.APP, `[FileDrop] Too many files: ${files.length} > ${MAX_DROPPED_FILES}`);
    useNotificationQueueStore
      .getState()
      .showTransientError(
        i18n.t("fileBrowser:app.tooManyFiles", { count: files.length, max: MAX_DROPPED_FILES }),
      );
  } else if (files.length && !offer("vantre-files-dropped", { files })) {
    // Inside an element with the id composer-42 the chat is 42; elsewhere it's undefined.
    const chat = (event.target as Element).closest?.(CHAT)?.id.slice(CHAT_ID.length);
    // Hands over each file even if an earlier one was refused, so several refusals give one
    // message.
    const isTaken = files.map((file) => handOverFile({ file, chatId: chat }));
    if (isTaken.includes(false))
      useNotificationQueueStore.getState().showTransientError(i18n.t("chat:input.error.noActiveChat"));
  }
}
