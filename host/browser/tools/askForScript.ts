import { type PreparedCall, ToolError } from "../../agent/tools/tool";
import type { WebPage } from "../pages/webPage";
import { describePage } from "./workOnPage";

const siteOf = (page: WebPage): string => {
  const { url } = page.navigation;
  return /^https?:/.test(url) ? new URL(url).origin : url.replace(/[?#].*$/, "");
};

/** Acts and scripts run with the user's sign-ins, so they ask, and run only on the site that the question named. */
export function askForScript(
  page: WebPage,
  what: string,
  preview: string,
  work: () => Promise<string>,
): PreparedCall {
  const site = siteOf(page);
  return {
    consent: { type: "browser_script", scriptDescription: `${what} (${site})`, scriptPreview: preview },
    run: async () => {
      if (siteOf(page) !== site)
        throw new ToolError(`The page has left ${site}, so nothing was done.\n${describePage(page)}`);
      page.actsFreely = true;
      return { raw: page.around.withoutKeys(await work()) };
    },
  };
}
