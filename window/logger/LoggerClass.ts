import { formatMessage, LogCategory, LogLevel, type LogLevelName } from "../../contract";

export interface LogTransport {
  log(level: LogLevel, category: string, line: string): void;
  clearLogs(): void;
}

const LEVEL_NAMES = Object.keys(LogLevel) as LogLevelName[];

/**
 * Each category has a level, and less severe messages are ignored. The host stores the rest, except debug and
 * trace messages.
 */
export class LoggerClass {
  private readonly categoryLogLevels = new Map<string, LogLevel>();

  constructor(
    private readonly transports: readonly LogTransport[],
    defaultLevel: LogLevel = LogLevel.INFO,
  ) {
    for (const category of Object.values(LogCategory)) this.categoryLogLevels.set(category, defaultLevel);
  }

  /** Without a category, sets the level of all categories. */
  setLogLevel(level: LogLevel, category?: string): void {
    for (const name of category === undefined ? [...this.categoryLogLevels.keys()] : [category])
      this.categoryLogLevels.set(name, level);
  }

  /** Check this before you build a message that takes long to create. */
  isEnabled(level: LogLevel, category: string = LogCategory.MAIN): boolean {
    const limit = this.categoryLogLevels.get(category);
    return limit !== undefined && level <= limit;
  }

  /** The arguments replace the template's "{}" in their order. */
  log(level: LogLevel, category: string, template: string, ...args: unknown[]): void {
    if (!this.isEnabled(level, category)) return;
    if (level <= LogLevel.INFO) forwardToHost(level, category, template, args);
    const time = new Date().toISOString();
    const line = `[LoggerClass] [${time}] [${category}] [${LEVEL_NAMES[level]}] ${formatMessage(template, args)}`;
    for (const transport of this.transports) transport.log(level, category, line);
  }

  error(category: string, template: string, ...args: unknown[]): void {
    this.log(LogLevel.ERROR, category, template, ...args);
  }
  warn(category: string, template: string, ...args: unknown[]): void {
    this.log(LogLevel.WARN, category, template, ...args);
  }
  info(category: string, template: string, ...args: unknown[]): void {
    this.log(LogLevel.INFO, category, template, ...args);
  }
  debug(category: string, template: string, ...args: unknown[]): void {
    this.log(LogLevel.DEBUG, category, template, ...args);
  }
  trace(category: string, template: string, ...args: unknown[]): void {
    this.log(LogLevel.TRACE, category, template, ...args);
  }

  clearLogs(): void {
    for (const transport of this.transports) transport.clearLogs();
  }
}

/** Errors are ignored, since logging must never break the code that logs. */
function forwardToHost(level: LogLevel, category: string, template: string, args: unknown[]): void {
  try {
    const log = globalThis.window?.hostAPI?.log;
    Promise.resolve(log?.(level, category, template, ...args)).catch(() => {});
  } catch {}
}
