import { LogCategory, logger } from "../../logger";

/** The host's functions for reviewing the files that chats have changed. */
export const snapshotHost = () => window.hostAPI.fileChangeSnapshots;

export const logReview = (level: "info" | "warn", message: string): void =>
  logger[level](LogCategory.RENDERER, `[ReviewChanges] ${message}`);
