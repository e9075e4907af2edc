import { LogCategory, logger } from "../../logger";

/** Logs with the level "warn", since the host's log leaves out lower levels by default. */
export const logChatDiagnostic = (text: string): void => logger.warn(LogCategory.CHAT, text);
