import type { ConsoleLine } from "../../../contract";
import { ERROR } from "../pages/consoleLog";
import type { WebPage } from "../pages/webPage";

const MOST_LINES = 10;
const LEVEL_NAMES = ["debug", "log", "warning", "error"];

export const consoleText = ({ level, message, sourceId, line }: ConsoleLine): string =>
  `[${LEVEL_NAMES[level]}] ${message}${sourceId ? ` (${sourceId}${line ? `:${line}` : ""})` : ""}`;

/**
 * From now on, collects what the model should know about the page: errors, pop-ups, and questions that only the user
 * can answer. Call `stop` to end this.
 */
export function noteChanges(page: WebPage) {
  const lines: string[] = [];
  const popups: WebPage[] = [];
  const stop = page.on((event) => {
    const popup = event.type === "popup" && page.popups.get(event.correlationId);
    if (popup) popups.push(popup);
    if (lines.length >= MOST_LINES) return;
    if (event.type === "console" && event.level === ERROR) lines.push(consoleText(event));
    if (event.type === "complaint" && event.message)
      lines.push(`The form isn't sent. The browser says at ${JSON.stringify(event.field)}: ${event.message}`);
    if (event.type === "file-chooser")
      lines.push("The page asks for a file. Only the user can pick one, in the tab.");
  });
  return { lines, popups, stop };
}
