import { hostText } from "../../../contract";
import { type Tool, ToolError } from "../../agent/tools/tool";
import { pause } from "../../async/linkedAbort";
import type { BrowserTabs } from "../openBrowserTabs";
import { callInPage } from "../pages/callInPage";
import type { WebPage } from "../pages/webPage";
import { ACTIONS, type Act } from "./actions";
import { askForScript } from "./askForScript";
import { nextFrames } from "./elements";
import { noteChanges } from "./noteChanges";
import { followOutline } from "./outline";
import { lookAtPage } from "./pageReader";
import { References } from "./references";
import { describePage, Interruption, workOnPage } from "./workOnPage";

const DIALOG_ANSWERS = ["accept", "dismiss"];
/** These actions change nothing on the page. So the agent may do them if the user lets it read the page. */
const LOOKS = ["scroll", "wait"];
/**
 * How long the host waits after each action. Meanwhile the page can react to it, for example by opening another
 * address.
 */
const REACTION_MS = 150;

export const browserAct = (tabs: BrowserTabs): Tool => ({
  name: "BrowserAct",
  description: `Does one thing on the open page, as a person would, and says what changed. "ref" comes from BrowserSnapshot.
- click, hover: {ref}
- drag: {ref, to}
- type: {ref, text} replaces what the field holds; without ref, types at the cursor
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
      to: { type: "string" },
      text: { type: "string" },
      key: { type: "string" },
    },
    required: ["action"],
  },
  async prepare({ action, ref, to, text, key }, context) {
    const current = await tabs.agentPages.current(context);
    const find = (page: WebPage, name?: string) => (name ? References.of(page).find(name) : undefined);
    const target = find(current, to);
    const what = [action, find(current, ref)?.label, target && `to ${target.label}`, key]
      .filter(Boolean)
      .join(" ");
    const act = async (page: WebPage) => {
      // The elements are looked up again, since the page may have changed while the user was asked for consent.
      const [element, target] = [find(page, ref), find(page, to)];
      const changes = noteChanges(page);
      const news = await perform(action, {
        page,
        element,
        target,
        text,
        key,
        signal: context.signal,
      }).finally(changes.stop);
      const lines = [`Done: ${what}.`, describePage(page), ...changes.lines, ...news];
      for (const popup of changes.popups.filter(({ isGone }) => !isGone)) {
        tabs.agentPages.follow(context.chatId, popup);
        await popup.loaded();
        lines.push(
          "It opened a pop-up. The browser tools work on that until it closes.",
          describePage(popup),
        );
      }
      return lines.join("\n");
    };
    if (LOOKS.includes(action))
      return lookAtPage(tabs, context, { toolName: "BrowserAct", description: what }, async (page) => ({
        raw: await act(page),
      }));
    const names = [find(current, ref), target].flatMap(
      (element) => element?.label.replace(/^[^"]* (?=")/, "") ?? [],
    );
    return askForScript(tabs, context, current, {
      preview:
        wordsOf(action, text) ??
        // Only symbols are added here, since words would have to be translated.
        [names.join(" → "), key, text && `= ${text}`].filter(Boolean).join(" "),
      work: () => act(current),
    });
  },
});

/** Says what the user is asked to allow, if the action has to do with the whole page or its dialog. */
function wordsOf(action: string, text?: string): string | undefined {
  switch (action) {
    case "back":
      return hostText("pageBack");
    case "reload":
      return hostText("pageReload");
    case "accept":
      return text === undefined ? hostText("dialogAccept") : hostText("dialogAnswer", { text });
    case "dismiss":
      return hostText("dialogDismiss");
  }
}

/** Returns lines that tell the model what the action has changed on the page. */
async function perform(action: string, act: Act): Promise<string[]> {
  const { page, text, signal } = act;
  const { dialog } = page.questions;
  const answers = DIALOG_ANSWERS.includes(action);
  if (answers) {
    if (!dialog) throw new ToolError("The page shows no dialog.");
    if (dialog.kind === "credentials" && action === "accept") throw new ToolError(describePage(page));
    await page.questions.answer({ accept: action === "accept", text: text ?? dialog.defaultText });
    // The answer may have led straight to the next dialog.
    if (page.questions.dialog || page.isGone) return [];
  }
  try {
    return await workOnPage(page, signal, async () => {
      const changes = await followOutline(page);
      if (!answers) await ACTIONS[action as keyof typeof ACTIONS](act);
      await settle(page, signal);
      const news = await changes();
      return news.length || LOOKS.includes(action) ? news : ["Nothing has changed in the page's outline."];
    });
  } catch (error) {
    if (!(error instanceof Interruption) || action === "wait" || action === "type") throw error;
    return [];
  }
}

async function settle(page: WebPage, signal: AbortSignal): Promise<void> {
  await pause(REACTION_MS, signal);
  if (!page.navigation.isLoading) await callInPage(page.session, nextFrames).catch(() => {});
  await page.loaded();
}
