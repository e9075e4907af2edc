/*
 * Turns three kinds of browser events into one list of console lines. `follow` subscribes to a
 * session, and its handlers pass what they receive through `add`, which trims it, stores it and
 * hands it to `onLine`. `markNavigation` remembers the newest line, and `sinceNavigation` returns
 * what came after it.
 */
import type { Protocol } from "devtools-protocol";
import type { ConsoleLine } from "../../../contract";
import type { Session } from "../../chromium/protocol";
import { thrownText } from "./callInPage";

const KEPT_LINES = 200;
const LONGEST_LINE = 2000;
export const ERROR = 3;
/**
 * Types not listed here, such as "log" and "info", get level 1 in `add`.
 */
const LEVELS: Record<string, number | undefined> = {
  verbose: 0,
  debug: 0,
  warning: 2,
  error: ERROR,
  assert: ERROR,
};

/** The newest lines of a page's console, with its uncaught exceptions and failed requests. */
export class ConsoleLog {
  readonly lines: ConsoleLine[] = [];
  private lastOfEarlierPage?: ConsoleLine;

  constructor(private readonly onLine: (line: ConsoleLine) => void) {}

  follow(session: Session): void {
    session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
      const [{ url, lineNumber } = {}]: Partial<Protocol.Runtime.CallFrame>[] = stackTrace?.callFrames ?? [];
      this.add(type, args.map(describe).join(" "), url, lineNumber);
    });
    session.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) =>
      this.add("error", `Uncaught ${thrownText(details)}`, details.url, details.lineNumber),
    );
    session.on("Log.entryAdded", ({ entry: { level, text, url, lineNumber } }) => {
      // The browser requests the icon on its own, so a missing icon is no error of the page.
      if (!url?.endsWith("/favicon.ico")) this.add(level, text, url, lineNumber);
    });
  }

  markNavigation(): void {
    this.lastOfEarlierPage = this.lines.at(-1);
  }

  /**
   * If nothing was marked, or the marked line has since been dropped, `indexOf` gives -1 and the
   * slice starts at 0. That is right, since the lines still kept are then newer than the mark.
   */
  sinceNavigation(): ConsoleLine[] {
    return this.lines.slice(this.lines.indexOf(this.lastOfEarlierPage as ConsoleLine) + 1);
  }

  private add(level: string, message: string, url?: string, lineIndex?: number): void {
    const line: ConsoleLine = {
      level: LEVELS[level] ?? 1,
      message: message.slice(0, LONGEST_LINE),
      ...(url && { sourceId: url.slice(0, 300) }),
      ...(url && lineIndex !== undefined && { line: lineIndex + 1 }),
    };
    // `push` returns the new length, so the 201st line removes the oldest one.
    if (this.lines.push(line) > KEPT_LINES) this.lines.shift();
    this.onLine(line);
  }
}

/**
 * Objects and arrays are written from their preview, as in `{a: 1, b: 2}` or `[1, 2]`, with "…" if
 * the preview is incomplete. Other subtypes, such as errors, use the browser's description.
 */
function describe({ type, subtype, value, description, preview }: Protocol.Runtime.RemoteObject): string {
  if (!preview || (subtype && subtype !== "array"))
    return description ?? (value === undefined ? type : String(value));
  const parts = preview.properties.map(({ name, value }) => (subtype ? value : `${name}: ${value}`));
  const inner = [...parts, ...(preview.overflow ? ["…"] : [])].join(", ");
  return subtype ? `[${inner}]` : `{${inner}}`;
}
