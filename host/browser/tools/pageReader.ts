import { hostText, type PermissionInfo } from "../../../contract";
import {
  type PreparedCall,
  type Tool,
  type ToolContext,
  ToolError,
  type ToolResult,
} from "../../agent/tools/tool";
import type { BrowserTabs } from "../openBrowserTabs";
import type { WebPage } from "../pages/webPage";

/**
 * Prepares a call that looks at the open page, and asks for consent if the user opened it for themselves. All tools
 * that read the page must use this.
 */
export async function lookAtPage(
  { agentPages, content }: BrowserTabs,
  context: ToolContext,
  { toolName, description }: { toolName: string; description: string },
  look: (page: WebPage, context: ToolContext) => Promise<ToolResult>,
): Promise<PreparedCall> {
  const site = await agentPages.foreignSite(context);
  return {
    consent: site === undefined ? { type: "read_only", toolName, description } : askForPage(site),
    run: async () => {
      if (site !== undefined) await agentPages.allowSite(context, site);
      // The user may have switched to another page or tab while they were asked.
      if ((await agentPages.foreignSite(context)) !== undefined)
        throw new ToolError("Another page is open now, which isn't this chat's. Ask for it anew.");
      const result = await look(await agentPages.current(context), context);
      return typeof result.raw === "string" ? { raw: content.withoutKeys(result.raw) } : result;
    },
  };
}

/** Asks to read the user's own tab, since it can show private data or what they are typing. */
const askForPage = (site: string): PermissionInfo => ({
  type: "browser_script",
  scriptDescription: hostText("readOwnTab", { site }),
  scriptPreview: "",
});

/** A tool without arguments that looks at the open page. */
export const pageReader =
  (
    toolName: string,
    description: string,
    read: (page: WebPage, context: ToolContext) => Promise<ToolResult>,
  ) =>
  (tabs: BrowserTabs): Tool => ({
    name: toolName,
    description,
    parameters: { type: "object", properties: {} },
    // Not `readsOnly`, since such calls run side by side, and each would ask for the same consent.
    inReadOnlyChats: true,
    prepare: (_input, context) =>
      lookAtPage(tabs, context, { toolName, description: "the page in the browser" }, read),
  });
