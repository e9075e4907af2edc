import { LogLevel } from "../../contract";
import { LoggerClass } from "./LoggerClass";

export { LogCategory, LogLevel } from "../../contract";

/** The window's logger. It begins with errors only. Start-up code sets the level to warnings. */
export const logger = new LoggerClass([{ log: () => {}, clearLogs: () => {} }], LogLevel.ERROR);
