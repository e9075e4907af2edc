import { LogCategory, logger } from "../../logger";

/** The host's snapshots of what chats changed. A window may lack them, or some of their members. */
export const snapshotHost = (): Partial<Window["hostAPI"]["fileChangeSnapshots"]> | undefined =>
  typeof window === "undefined" ? undefined : window.hostAPI?.fileChangeSnapshots;

export const logReview = (level: "info" | "warn", message: string): void =>
  logger[level](LogCategory.RENDERER, `[ReviewChanges] ${message}`);

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));
