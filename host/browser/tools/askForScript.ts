import { type PreparedCall, type ToolContext, ToolError } from "../../agent/tools/tool";
import type { BrowserTabs } from "../openBrowserTabs";
import type { WebPage } from "../pages/webPage";
import { siteOf } from "./siteOf";

interface ActOnPage {
  /** for the question */
  what: string;
  preview: string;
  isCode?: true;
  work(): Promise<string>;
}

/**
 * Acts and scripts run with the user's sign-ins, so they ask, and run only on the site that the question named. Who has
 * let the page's own scripts run for this chat has allowed as much already.
 */
export async function askForScript(
  { agentPages }: BrowserTabs,
  context: ToolContext,
  page: WebPage,
  { what, preview, isCode, work }: ActOnPage,
): Promise<PreparedCall> {
  const site = siteOf(page);
  const isUsers = (await agentPages.foreignSite(context)) !== undefined;
  const isSite = /^(https?|vantre-file):/.test(site);
  const isCovered = agentPages.mayWork(context, page, site);
  return {
    consent: {
      type: "browser_script",
      scriptDescription: isUsers
        ? `${what}, in a tab of your own that it then reads (${site})`
        : `${what} (${site})`,
      scriptPreview: preview,
      isCode,
      ...(isSite && !isUsers && { site, acts: true, ...(isCovered && { isCovered }) }),
    },
    run: async (isAnswered) => {
      // The message doesn't say where the page is now: the user may have gone there privately.
      if (siteOf(page) !== site) throw new ToolError(`The page has left ${site}, so nothing was done.`);
      if (isUsers) await agentPages.allowSite(context, site);
      // What was allowed for the site doesn't let its pages lead on to others that know the user.
      if (isAnswered) page.actFreely();
      return { raw: page.around.withoutKeys(await work()) };
    },
  };
}
