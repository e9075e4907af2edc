import { hostText } from "../../../contract";
import { type PreparedCall, type ToolContext, ToolError } from "../../agent/tools/tool";
import { localFileOf } from "../addresses";
import type { BrowserTabs } from "../openBrowserTabs";
import type { WebPage } from "../pages/webPage";
import { siteOf } from "./siteOf";

interface ActOnPage {
  /** what the user is asked to allow */
  preview: string;
  /** what a script is for, in the model's words */
  purpose?: string;
  work(): Promise<string>;
}

/**
 * Asks the user before the model acts on a page, since the user may be signed in there. Their yes only counts for the
 * page's current site.
 */
export async function askForScript(
  { agentPages }: BrowserTabs,
  context: ToolContext,
  page: WebPage,
  { preview, purpose, work }: ActOnPage,
): Promise<PreparedCall> {
  const site = siteOf(page);
  const file = localFileOf(site)?.path;
  const place = { site: file ? context.paths.label(file) : site };
  const isUsersOwnTab = (await agentPages.foreignSite(context)) !== undefined;
  const isSite = /^(https?|vantre-file):/.test(site);
  const isCovered = agentPages.mayWork(context, page, site);
  return {
    consent: {
      type: "browser_script",
      scriptDescription: isUsersOwnTab
        ? hostText("actOnOwnTab", place)
        : purpose
          ? `${purpose} (${place.site})`
          : hostText("actOnPage", place),
      scriptPreview: isUsersOwnTab && purpose ? `${purpose}\n${preview}` : preview,
      isCode: purpose === undefined ? undefined : true,
      ...(isSite && !isUsersOwnTab && { site, acts: true, ...(isCovered && { isCovered }) }),
    },
    run: async (isApproved) => {
      // The message doesn't say where the page is now: the user may have gone there privately.
      if (siteOf(page) !== site) throw new ToolError(`The page has left ${site}, so nothing was done.`);
      if (isUsersOwnTab) await agentPages.allowSite(context, site);
      // `actFreely` also lets the page go to sites where the user is signed in. So it's only called if the user has
      // approved this very call.
      if (isApproved) page.actFreely();
      return { raw: page.shared.withoutKeys(await work()) };
    },
  };
}
