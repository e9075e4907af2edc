/*
 * Checks which messages a logger passes on and how it fills in their templates. `loggerAt` builds
 * a logger whose only transport collects lines, and puts a replaceable host function on a stubbed
 * `window`. The tests then compare what reached the host with what reached the transport.
 */
import { afterEach, expect, test, vi } from "vitest";
import { LogCategory, LogLevel } from "../../contract";
import { LoggerClass } from "./LoggerClass";

afterEach(() => vi.unstubAllGlobals());

/**
 * The logger looks for the host's function at each message, so the stub has to stay until the test
 * has logged. `afterEach` removes it.
 */
function loggerAt(level: LogLevel, hostLog: (...entry: unknown[]) => unknown = () => {}) {
  const lines: string[] = [];
  vi.stubGlobal("window", { hostAPI: { log: hostLog } });
  const logger = new LoggerClass(
    [{ log: (_level, _category, line) => lines.push(line), clearLogs: () => {} }],
    level,
  );
  return { logger, lines };
}

test("what is less severe than its category's level goes nowhere", () => {
  const hostLog = vi.fn();
  const { logger, lines } = loggerAt(LogLevel.WARN, hostLog);
  logger.info(LogCategory.CHAT, "dropped");
  logger.error(LogCategory.CHAT, "{} of {}", 1, 2);
  // The host gets the level as a number, and the template and its arguments apart. Only the
  // transport gets the finished line.
  expect(hostLog.mock.calls).toEqual([[0, "CHAT", "{} of {}", 1, 2]]);
  expect(lines).toHaveLength(1);
  expect(lines[0]).toMatch(/^\[LoggerClass\] \[\d{4}-\d\d-\d\dT[\d:.]+Z\] \[CHAT\] \[ERROR\] 1 of 2$/);
});

test("the host gets nothing below information, and its failure stays unseen", async () => {
  const hostLog = vi.fn(() => Promise.reject(new Error("gone")));
  const { logger, lines } = loggerAt(LogLevel.ERROR, hostLog);
  // Raises one category above the default level, so that its debug message passes the first check
  // and only the host is left out.
  logger.setLogLevel(LogLevel.TRACE, LogCategory.FILE_BROWSER);
  logger.debug(LogCategory.FILE_BROWSER, "kept here");
  expect(hostLog).not.toHaveBeenCalled();
  logger.info(LogCategory.FILE_BROWSER, "told");
  await Promise.resolve();
  // Both messages reached the transport, although the host's promise was rejected for the second.
  expect(lines).toHaveLength(2);
});

/**
 * An object that contains itself can't become JSON, so "[Object]" is expected for it.
 */
const cyclic: Record<string, unknown> = {};
cyclic.self = cyclic;
// Spare arguments are dropped, and a missing one is named. With no arguments at all the template
// stays as it is. "$&" and "{}" inside an argument are plain text and aren't replaced again.
test.each([
  ["{} {}", [1, 2, 3], "1 2"],
  ["{} {}", [1], "1 [missing]"],
  ["{}", [], "{}"],
  ["{} {} {}", [{ a: [1] }, cyclic, null], '{"a":[1]} [Object] null'],
  ["{}", ["costs $& {}"], "costs $& {}"],
])("%j with %j", (template, args, text) => {
  const { logger, lines } = loggerAt(LogLevel.WARN);
  logger.warn(LogCategory.MAIN, template, ...args);
  expect(lines[0]).toMatch(/\[WARN\] /);
  expect(lines[0]?.split("[WARN] ")[1]).toBe(text);
});
