import { consoleText } from "./noteChanges";
import { pageReader } from "./pageReader";
import { describePage } from "./workOnPage";

export const browserConsole = pageReader(
  "BrowserConsole",
  "Gives the last 200 lines of the open page's console, with uncaught errors and failed requests.",
  async (page) => ({
    raw: `${describePage(page)}\n${page.console.lines.map(consoleText).join("\n") || "(The console is empty.)"}`,
  }),
);
