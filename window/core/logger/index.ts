import { LoggerClass } from "./LoggerClass";
import { LogLevel } from "./levels";

export { LoggerClass, type LogTransport } from "./LoggerClass";
export { LogCategory, LogLevel } from "./levels";

/** The window's logger. It starts with errors only; the application's entry opens it up to warnings. */
export const logger = new LoggerClass([{ log: () => {}, clearLogs: () => {} }], LogLevel.ERROR);
