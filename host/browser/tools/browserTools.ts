import type { ToolSource } from "../../agent/tools/toolTable";
import type { BrowserTabs } from "../openBrowserTabs";
import { browserAct } from "./browserAct";
import { browserConsole } from "./browserConsole";
import { browserExecuteScript } from "./browserExecuteScript";
import { browserAnnotatedScreenshot, browserScreenshot } from "./browserScreenshot";
import { browserSetViewport } from "./browserSetViewport";
import { browserSnapshot } from "./browserSnapshot";
import { openBrowserTab } from "./openBrowserTab";

const ON_A_PAGE = [
  browserSnapshot,
  browserAct,
  browserExecuteScript,
  browserConsole,
  browserScreenshot,
  browserAnnotatedScreenshot,
  browserSetViewport,
];

/**
 * Returns the tools with which a chat works in browser tabs. If no browser is installed, this is only `openBrowserTab`,
 * since it can also show plans.
 */
export function browserTools(tabs: BrowserTabs): ToolSource {
  const open = openBrowserTab(tabs);
  const all = [open, ...ON_A_PAGE.map((make) => make(tabs))];
  return ({ agent }) => (agent ? [] : tabs.isAvailable() ? all : [open]);
}
