import { LogCategory, logger } from "../../logger";

/** The host's snapshots of what chats changed. */
export const snapshotHost = () => window.hostAPI.fileChangeSnapshots;

export const logReview = (level: "info" | "warn", message: string): void =>
  logger[level](LogCategory.RENDERER, `[ReviewChanges] ${message}`);
