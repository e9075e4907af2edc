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
 * Prepares a tool call in which an agent looks at the page in the browser. If the user has opened this page for
 * themselves, they are asked first. Every tool that reads a page must use this function.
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

/** Makes a tool without arguments with which an agent looks at the page in the browser. */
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
    // Calls of a tool that is marked as `readsOnly` may run at the same time. Here each call would then ask the user
    // for the same consent, so this tool isn't marked.
    inReadOnlyChats: true,
    prepare: (_input, context) =>
      lookAtPage(tabs, context, { toolName, description: "the page in the browser" }, read),
  });
