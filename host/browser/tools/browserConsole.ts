/*
 * Hands the agent the open page's console as text, the lines since the last navigation first and
 * the earlier ones under their own heading.
 */
import { consoleText } from "./noteChanges";
import { pageReader } from "./pageReader";
import { describePage } from "./workOnPage";

export const browserConsole = pageReader(
  "BrowserConsole",
  "Gives the last 200 lines of the open page's console, with uncaught errors and failed requests.",
  async (page) => {
    const lines = page.console.sinceNavigation();
    // Relies on `sinceNavigation` giving the tail of `lines`: of 50 lines with 20 new ones, the
    // first 30 are older.
    const older = page.console.lines.slice(0, page.console.lines.length - lines.length);
    const told = [
      ...(lines.length ? lines.map(consoleText) : ["(The console is empty.)"]),
      ...(older.length ? ["Before the last load:", ...older.map(consoleText)] : []),
    ];
    return { raw: [describePage(page), ...told].join("\n") };
  },
);
