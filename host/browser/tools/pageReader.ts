import type { Tool, ToolContext, ToolResult } from "../../agent/tools/tool";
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
    prepare: (_input, context) => ({
      consent: { type: "read_only", toolName: name, description: "the page in the browser" },
      run: async () => {
        const result = await read(await agentPages.current(context), context);
        return typeof result.raw === "string" ? { raw: content.withoutKeys(result.raw) } : result;
      },
    }),
  });
