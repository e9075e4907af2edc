/*
 * Opens a web page in a tab of the window that shows the chat. The url goes to showPlan first, and
 * if a plan comes back, that is the whole prepared call. Otherwise the address is checked during
 * preparation, so a bad one fails before the call can run, and the window is told only on running.
 */
import { randomUUID } from "node:crypto";
import type { Windows } from "../../windows/windows";
import { readWebAddress } from "./readWebAddress";
import { showPlan } from "./showPlan";
import { type Tool, ToolError } from "./tool";

export const createOpenBrowserTab = (windows: Windows): Tool => ({
  name: "OpenBrowserTab",
  description:
    "Shows the user a web page in a tab, such as the app you work on, or a plan by its path below .vantre/artifacts/plans/. You don't see the page.",
  parameters: {
    type: "object",
    properties: { url: { type: "string" }, title: { type: "string" } },
    required: ["url"],
  },
  inReadOnlyChats: true,
  prepare: ({ url, title }, context) => {
    // Must come before readWebAddress, which throws for a text that begins with a dot, as a path
    // below .vantre does.
    const plan = showPlan(url, context, windows);
    if (plan) return plan;
    const { page, chatId, projectDir } = context;
    const address = readWebAddress(url).href;
    return {
      // An address carries whatever the model puts into it, as that of WebFetch does.
      consent: { type: "read_only", toolName: "OpenBrowserTab", description: address },
      run: () => {
        if (!page) throw new ToolError("No window shows this chat, so it can't open a tab.");
        windows.send(page, "browser:open-internal-tab", {
          url: address,
          ...(title ? { title } : {}),
          correlationId: randomUUID(),
          planSeed: null,
          sourceChatId: chatId,
          sourceProjectDir: projectDir,
        });
        return { raw: `The user now sees ${address}.` };
      },
    };
  },
});
