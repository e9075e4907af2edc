import { type PreparedCall, ToolError } from "../../agent/tools/tool";
import type { WebPage } from "../pages/webPage";
import { siteOf } from "./siteOf";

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
      // Where it is now may be none of the chat's business: the user can have gone there.
      if (siteOf(page) !== site) throw new ToolError(`The page has left ${site}, so nothing was done.`);
      page.actFreely();
      return { raw: page.around.withoutKeys(await work()) };
    },
  };
}
