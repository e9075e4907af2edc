import { type Tool, ToolError } from "../../agent/tools/tool";
import { pause } from "../../async/linkedAbort";
import type { BrowserTabs } from "../openBrowserTabs";
import { callInPage } from "../pages/callInPage";
import type { WebPage } from "../pages/webPage";
import { ACTIONS, type Act } from "./actions";
import { askForScript } from "./askForScript";
import { nextFrames } from "./elements";
import { noteChanges } from "./noteChanges";
import { References } from "./references";
import { describePage, Interruption, workOnPage } from "./workOnPage";

const DIALOG_ANSWERS = ["accept", "dismiss"];
/** for handlers to run, and for a navigation to begin */
const REACTION_MS = 150;

export const browserAct = ({ agentPages }: BrowserTabs): Tool => ({
  name: "BrowserAct",
  description: `Does one thing on the open page, as a person would, and says what changed. "ref" comes from BrowserSnapshot.
- click, hover: {ref}
- type: {ref, text} replaces what the field holds
- press: {key, ref?}, such as "Enter" or "Control+a"
- select: {ref, text} picks an option of a list
- scroll: {text: "up" or "down", ref?}
- wait: {text} until the page shows it
- back, reload
- accept {text?}, dismiss: answer the page's dialog`,
  parameters: {
    type: "object",
    properties: {
      action: { type: "string", enum: [...Object.keys(ACTIONS), ...DIALOG_ANSWERS] },
      ref: { type: "string" },
      text: { type: "string" },
      key: { type: "string" },
    },
    required: ["action"],
  },
  async prepare({ action, ref, text, key }, context) {
    const page = await agentPages.current(context);
    const element = ref ? References.of(page).find(ref) : undefined;
    const what = [action, element?.label, key].filter(Boolean).join(" ");
    return askForScript(page, what, text ?? "", async () => {
      // The page may have moved on while the user was asked.
      if (ref) References.of(page).find(ref);
      const changes = noteChanges(page);
      try {
        await perform(action, { page, element, text, key, signal: context.signal });
      } finally {
        changes.stop();
      }
      const lines = [`Done: ${what}.`, describePage(page), ...changes.lines];
      for (const popup of changes.popups.filter(({ isGone }) => !isGone)) {
        agentPages.follow(context.chatId, popup);
        await popup.loaded();
        lines.push(
          "It opened a pop-up. The browser tools work on that until it closes.",
          describePage(popup),
        );
      }
      return lines.join("\n");
    });
  },
});

async function perform(action: string, act: Act): Promise<void> {
  const { page, text, signal } = act;
  const { dialog } = page.questions;
  const answers = DIALOG_ANSWERS.includes(action);
  if (answers) {
    if (!dialog) throw new ToolError("The page shows no dialog.");
    if (dialog.kind === "credentials" && action === "accept") throw new ToolError(describePage(page));
    await page.questions.answer({ accept: action === "accept", text: text ?? dialog.defaultText });
    // The answer may have led straight to the next dialog.
    if (page.questions.dialog || page.isGone) return;
  }
  try {
    await workOnPage(page, signal, async () => {
      if (!answers) await ACTIONS[action as keyof typeof ACTIONS](act);
      await settle(page, signal);
    });
  } catch (error) {
    if (!(error instanceof Interruption) || action === "wait" || action === "type") throw error;
  }
}

async function settle(page: WebPage, signal: AbortSignal): Promise<void> {
  await pause(REACTION_MS, signal);
  if (!page.navigation.isLoading) await callInPage(page.session, nextFrames).catch(() => {});
  await page.loaded();
}
