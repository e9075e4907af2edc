/*
 * Sends automation messages to the chat log category, converting extra values to strings.
 */
import { LogCategory, logger } from "../../core";

export const log = (level: "info" | "warn" | "error", message: string, ...values: unknown[]): void =>
  logger[level](LogCategory.CHAT, `[Automation] ${message}`, ...values.map(String));
