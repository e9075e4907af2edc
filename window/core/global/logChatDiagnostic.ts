import { LogCategory, logger } from "../../logger";

/** A line that must reach the host's log at the usual levels, though it is no warning. */
export const logChatDiagnostic = (text: string): void => logger.warn(LogCategory.CHAT, text);
