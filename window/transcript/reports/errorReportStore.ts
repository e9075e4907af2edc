/*
 * Holds the state of the error report dialog and the text of a report that failed. Closing drops
 * the target chat and the picture but keeps the failed report, which has to be cleared on its own.
 */
import { create } from "zustand";
import { LogCategory, logger } from "../../core";

interface ErrorReportState {
  isOpen: boolean;
  /** the chat that the report is about */
  targetChatId: string | null;
  /** a picture of the window before the dialog covered it */
  screenshotBase64: string | null;
  /** the text of a report that wasn't sent, for another try */
  failedDescription: string | null;
  failedChatId: string | null;
  open(chatId?: string | null): Promise<void>;
  close(): void;
  stashFailedReport(description: string, chatId: string | null | undefined): void;
  clearFailedReport(): void;
}

export const useErrorReportStore = create<ErrorReportState>()((set) => ({
  isOpen: false,
  targetChatId: null,
  screenshotBase64: null,
  failedDescription: null,
  failedChatId: null,
  open: async (chatId) => {
    // This must finish before `set`, or the dialog would be in the picture. A failed capture gives
    // null, so the dialog opens anyway.
    const screenshotBase64 = await takeScreenshot();
    set({ isOpen: true, targetChatId: chatId || null, screenshotBase64 });
  },
  close: () => set({ isOpen: false, targetChatId: null, screenshotBase64: null }),
  // A blank description is stored as null; any other is kept untrimmed.
  stashFailedReport: (description, chatId) =>
    set({ failedDescription: description.trim() ? description : null, failedChatId: chatId || null }),
  clearFailedReport: () => set({ failedDescription: null, failedChatId: null }),
}));

async function takeScreenshot(): Promise<string | null> {
  try {
    const answer = await window.hostAPI?.captureScreenshot();
    // A missing host API, an unsuccessful answer and empty data all end as null.
    return (answer?.success && answer.data) || null;
  } catch (error) {
    logger.debug(LogCategory.ERROR_REPORTING, "captureScreenshot threw: {}", String(error));
    return null;
  }
}
