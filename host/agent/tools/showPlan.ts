import { stat } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import { planSeedOfFile } from "../../../contract";
import type { Windows } from "../../windows/windows";
import { type PreparedCall, type ToolContext, ToolError } from "./tool";

/**
 * Called when an agent wants to open `address` in a browser tab. If this is the file of a plan that the agent has
 * written, the returned call shows it in the editor instead. For any other address, returns undefined.
 */
export function showPlan(address: string, context: ToolContext, windows: Windows): PreparedCall | undefined {
  if (/^https?:/i.test(address)) return undefined;
  const { paths, page, chatId } = context;
  const filePath = paths.resolve(address.startsWith("file://") ? fileURLToPath(address) : address);
  const planSeed = planSeedOfFile(filePath);
  if (!planSeed) return undefined;
  return {
    run: async () => {
      const label = paths.label(filePath);
      const isThere =
        !(await paths.placeOutside(filePath)) && (await stat(filePath).catch(() => null))?.isFile();
      if (!isThere) throw new ToolError(`There is no plan ${label} in this project. Write it first.`);
      if (!page) throw new ToolError("No window shows this chat, so it can't open a tab.");
      windows.send(page, "file:open-in-editor", { filePath, sourceChatId: chatId, planSeed });
      return {
        raw: `The user now sees the plan ${label}. End your turn; "Approved" or their changes come as a message.`,
      };
    },
  };
}
