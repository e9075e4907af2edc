import type { PermissionInfo } from "../../../contract";
import { type Tool, type ToolContext, ToolError, type ToolResult } from "../../agent/tools/tool";
import type { BrowserTabs } from "../openBrowserTabs";
import type { WebPage } from "../pages/webPage";

/** A tool without arguments that looks at the open page. */
export const pageReader =
  (name: string, description: string, read: (page: WebPage, context: ToolContext) => Promise<ToolResult>) =>
  ({ agentPages, content }: BrowserTabs): Tool => ({
    name,
    description,
    parameters: { type: "object", properties: {} },
    readsOnly: true,
    async prepare(_input, context) {
      const site = await agentPages.foreignSite(context);
      return {
        consent: site === undefined ? justLook(name) : askForPage(site),
        run: async () => {
          if (site !== undefined) await agentPages.allowSite(context, site);
          // The user may have gone on to another page, or another tab, while they were asked.
          if ((await agentPages.foreignSite(context)) !== undefined)
            throw new ToolError("Another page is open now, which isn't this chat's. Ask for it anew.");
          const result = await read(await agentPages.current(context), context);
          return typeof result.raw === "string" ? { raw: content.withoutKeys(result.raw) } : result;
        },
      };
    },
  });

const justLook = (toolName: string): PermissionInfo => ({
  type: "read_only",
  toolName,
  description: "the page in the browser",
});

/** It can hold what the user has signed in to, or is typing. */
const askForPage = (site: string): PermissionInfo => ({
  type: "browser_script",
  scriptDescription: `read the page that you have opened in a tab of your own (${site})`,
  scriptPreview: "",
});
