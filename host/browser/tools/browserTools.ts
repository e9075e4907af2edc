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
 * Returns the tools for browser tabs. Without an installed browser, only `openBrowserTab` is left, which can also show
 * plans.
 */
export function browserTools(tabs: BrowserTabs): ToolSource {
  const open = openBrowserTab(tabs);
  const all = [open, ...ON_A_PAGE.map((make) => make(tabs))];
  return ({ agent }) => (agent ? [] : tabs.isAvailable() ? all : [open]);
}
