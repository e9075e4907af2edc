import type { Caller } from "../channels";
import type { Page, Windows } from "./windows";

type Choice = "save" | "discard" | "cancel";

/** How long a window may take to do what it is asked before the program ends. */
const ANSWER_MS = 2000;
const SAVE_MS = 10_000;
const POLL_MS = 100;

/**
 * What the windows and their users say before the program ends. Nothing unsaved is given up without the
 * user's word, and a failed save keeps the program running.
 */
export function createQuitExchange(windows: Windows) {
  let lastRequest = 0;
  const answers = new Map<number, (list: string[]) => void>();
  const choices = new Map<string, (choice: Choice) => void>();

  /** null when the window doesn't answer in time */
  function ask(
    page: Page,
    channel: "request-unsaved-files" | "request-discard-all-unsaved-files",
  ): Promise<string[] | null> {
    const reqId = ++lastRequest;
    return new Promise<string[] | null>((resolve) => {
      const timer = setTimeout(() => resolve(null), ANSWER_MS);
      answers.set(reqId, (list) => {
        clearTimeout(timer);
        resolve(list);
      });
      windows.send(page, channel, { reqId });
    }).finally(() => answers.delete(reqId));
  }

  /** The dialog may stay open as long as the user likes; a page that goes takes its question along. */
  function choose(page: Page, unsaved: string[]): Promise<Choice> {
    return new Promise<Choice>((resolve) => {
      choices.set(page.pageId, resolve);
      windows.send(page, "show-app-close-unsaved-modal", unsaved);
    }).finally(() => choices.delete(page.pageId));
  }
  windows.onPageGone((page) => choices.get(page.pageId)?.("discard"));

  /** Saving has no answer of its own: it is done when nothing is unsaved any more. */
  async function save(page: Page): Promise<boolean> {
    windows.send(page, "request-save-all-unsaved-files");
    const end = Date.now() + SAVE_MS;
    let left: string[] | null = null;
    while (Date.now() < end && windows.has(page.pageId)) {
      left = await ask(page, "request-unsaved-files");
      if (left?.length === 0) return true;
      await new Promise((resolve) => setTimeout(resolve, POLL_MS));
    }
    const files = left
      ? `These files couldn't be saved: ${left.join(", ")}.`
      : "The files couldn't be saved.";
    windows.send(page, "host:notice", { text: `${files} Vantre goes on running, so that nothing is lost.` });
    return false;
  }

  return {
    /** Whether the program may end now. `waiting` is called when that is up to the user. */
    async mayQuit(waiting: () => void): Promise<boolean> {
      const pages = windows.list();
      const lists = await Promise.all(pages.map((page) => ask(page, "request-unsaved-files")));
      const chosen: { page: Page; choice: Choice }[] = [];
      for (const [index, page] of pages.entries()) {
        const unsaved = lists[index];
        if (!unsaved?.length) continue;
        waiting();
        const choice = await choose(page, unsaved);
        if (choice === "cancel") return false;
        chosen.push({ page, choice });
      }
      for (const { page, choice } of chosen) if (choice === "save" && !(await save(page))) return false;
      for (const { page, choice } of chosen)
        if (choice === "discard") await ask(page, "request-discard-all-unsaved-files");
      return true;
    },
    unsavedFiles: ({ reqId, list }: { reqId: number; list: string[] }) => answers.get(reqId)?.(list),
    discarded: ({ reqId }: { reqId: number }) => answers.get(reqId)?.([]),
    chosen: (caller: Caller, choice: Choice) => choices.get(caller.pageId)?.(choice),
  };
}

export type QuitExchange = ReturnType<typeof createQuitExchange>;
