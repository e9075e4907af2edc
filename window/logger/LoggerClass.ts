import { formatMessage, LogCategory, LogLevel, type LogLevelName } from "../../contract";

/** A place of the window's own where formatted lines go. */
export interface LogTransport {
  log(level: LogLevel, category: string, line: string): void;
  clearLogs(): void;
}

const LEVEL_NAMES = Object.keys(LogLevel) as LogLevelName[];

/**
 * Keeps a level for each category, drops what is less severe, and hands the rest to the host's log, which
 * is the one lasting record. A dropped message costs a look-up and a comparison.
 */
export class LoggerClass {
  private readonly categoryLogLevels = new Map<string, LogLevel>();

  constructor(
    private readonly transports: readonly LogTransport[],
    defaultLevel: LogLevel = LogLevel.INFO,
  ) {
    for (const category of Object.values(LogCategory)) this.categoryLogLevels.set(category, defaultLevel);
  }

  /** Without a category, sets every category. */
  setLogLevel(level: LogLevel, category?: string): void {
    for (const name of category === undefined ? [...this.categoryLogLevels.keys()] : [category])
      this.categoryLogLevels.set(name, level);
  }

  /** Ask before building a message that is expensive to make. */
  isEnabled(level: LogLevel, category: string = LogCategory.MAIN): boolean {
    const limit = this.categoryLogLevels.get(category);
    return limit !== undefined && level <= limit;
  }

  /** The template's "{}" places take the arguments in order. */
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

/** The host fills the template itself. A failure to log must not reach the code that logs. */
function forwardToHost(level: LogLevel, category: string, template: string, args: unknown[]): void {
  try {
    const log = globalThis.window?.hostAPI?.log;
    Promise.resolve(log?.(level, category, template, ...args)).catch(() => {});
  } catch {}
}
