import { LogLevel } from "../../contract";
import { LoggerClass } from "./LoggerClass";

export { LogCategory, LogLevel } from "../../contract";

/** The window's logger. It starts with errors only; the application's entry opens it up to warnings. */
export const logger = new LoggerClass([{ log: () => {}, clearLogs: () => {} }], LogLevel.ERROR);
