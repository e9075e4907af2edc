import { LogCategory, logger } from "../../logger";

/** Logs a line as a warning though it is none, so that it gets into the host's log at the usual levels. */
export const logChatDiagnostic = (text: string): void => logger.warn(LogCategory.CHAT, text);
