/*
 * Runs a script that the agent wrote in the chat's current page. `prepare` only builds the work
 * and hands it to `askForScript` along with the script as the preview.
 */
import type { Tool } from "../../agent/tools/tool";
import type { BrowserTabs } from "../openBrowserTabs";
import { runScript } from "../pages/runScript";
import { askForScript } from "./askForScript";
import { describePage, workOnPage } from "./workOnPage";

export const browserExecuteScript = (tabs: BrowserTabs): Tool => ({
  name: "BrowserExecuteScript",
  description:
    "Runs JavaScript in the open page and gives the value of its last expression as JSON; promises are awaited. To click or type, use BrowserAct.",
  parameters: {
    type: "object",
    properties: {
      script: { type: "string" },
      description: { type: "string", description: "What it does, in a few words for the user" },
    },
    required: ["script", "description"],
  },
  async prepare({ script, description }, context) {
    const page = await tabs.agentPages.current(context);
    // The page is fixed before the question is asked, so the script runs in that one even if
    // another becomes current meanwhile.
    const work = async () => {
      const value = await workOnPage(page, context.signal, () => runScript(page, script));
      // A script without a value gives the text "undefined", since `JSON.stringify` returns
      // undefined for it.
      return `${describePage(page)}\n${JSON.stringify(value)}`;
    };
    return askForScript(tabs, context, page, {
      purpose: description,
      preview: script,
      work,
    });
  },
});
