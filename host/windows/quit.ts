import { setTimeout as sleep } from "node:timers/promises";
import { hostText, type WorkUnderWay } from "../../contract";
import type { Caller } from "../channels";
import type { Page, Windows } from "./windows";

type Choice = "save" | "discard" | "cancel";

interface Question {
  /** paths of unsaved files */
  files: string[];
  work: WorkUnderWay;
  /** the page (one loaded window of Vantre) that will be reloaded; missing when the whole program ends */
  page?: Caller;
}

interface Unsaved {
  page: Page;
  files: string[];
}

const ANSWER_MS = 2000;
const SAVE_MS = 10_000;
const LOADING_MS = 5000;
const POLL_MS = 100;

/**
 * When the program ends or a window is reloaded, unsaved files or running work could be lost. This asks the user before
 * that happens.
 */
export function createQuitExchange(windows: Windows) {
  let lastRequest = 0;
  const answers = new Map<number, (list: string[]) => void>();
  /** each page's latest list of unsaved files, by the page's id */
  const lastSaid = new Map<string, string[]>();
  let asked: (Question & { resolve(choice: Choice): void }) | undefined;

  /**
   * Asks a page for a list of its unsaved files, or tells it to save or discard them. Resolves to null if the page doesn't
   * answer in time.
   */
  function request(
    page: Page,
    channel: `request-${"" | "save-all-" | "discard-all-"}unsaved-files`,
    timeMs = ANSWER_MS,
  ): Promise<string[] | null> {
    const reqId = ++lastRequest;
    return new Promise<string[] | null>((resolve) => {
      const timer = setTimeout(() => resolve(null), timeMs);
      answers.set(reqId, (list) => {
        clearTimeout(timer);
        resolve(list);
      });
      windows.send(page, channel, { reqId });
    }).finally(() => answers.delete(reqId));
  }

  const filesIn = async (page: Page) =>
    (await request(page, "request-unsaved-files")) ?? lastSaid.get(page.pageId) ?? [];

  async function findUnsaved(): Promise<Unsaved[]> {
    const found = windows.list().map(async (page) => ({ page, files: await filesIn(page) }));
    return (await Promise.all(found)).filter(({ files }) => files.length > 0);
  }

  function show(page: Page): void {
    if (!asked || (asked.page && asked.page.pageId !== page.pageId)) return;
    const ends = asked.page ? "window" : "program";
    windows.send(page, "show-app-close-unsaved-modal", asked.files, { ends, work: asked.work });
  }

  /**
   * Shows a question in the windows and waits for the user's answer. If an earlier question is still open, it counts as
   * cancelled.
   */
  function ask(question: Question): Promise<Choice> {
    answer("cancel");
    return new Promise((resolve) => {
      asked = { ...question, resolve };
      windows.list().forEach(show);
    });
  }

  function answer(choice: Choice): void {
    if (!asked) return;
    asked.resolve(choice);
    asked = undefined;
    for (const page of windows.list()) windows.send(page, "app-close-answered");
  }

  windows.onListen("show-app-close-unsaved-modal", show);
  windows.onPageGone(({ pageId }) => {
    lastSaid.delete(pageId);
    if (pageId === asked?.page?.pageId) answer("cancel");
  });
  // Without a window, nobody can answer, so the question counts as cancelled.
  windows.onWindowClosed(() => windows.areAllClosed() && answer("cancel"));

  /** Tells a window to save its files. Returns those that couldn't be saved, not those in which the user has typed on. */
  const save = async ({ page, files }: Unsaved): Promise<string[]> =>
    (await request(page, "request-save-all-unsaved-files", SAVE_MS)) ?? lastSaid.get(page.pageId) ?? files;

  /** Shows a notice in all windows that says why the program didn't end. An empty text removes the notice. */
  const tellOfFailure = (text: string) => {
    for (const page of windows.list()) windows.send(page, "host:notice", { text, about: "quit" });
  };

  async function saveAll(files: string[]): Promise<boolean> {
    const missingIn = (unsaved: Unsaved[]) =>
      files.filter((file) => !unsaved.some((window) => window.files.includes(file)));
    let unsaved = await findUnsaved();
    // A window may have been reloaded after the question. It takes a moment until its unsaved text is restored.
    for (const end = Date.now() + LOADING_MS; missingIn(unsaved).length > 0 && Date.now() < end; ) {
      await sleep(POLL_MS);
      unsaved = await findUnsaved();
    }
    const left = [...missingIn(unsaved), ...(await Promise.all(unsaved.map(save))).flat()];
    if (left.length === 0) return true;
    tellOfFailure(hostText("filesNotSaved", { files: left.join(", ") }));
    return false;
  }

  async function mayQuit(
    countWork: () => Promise<WorkUnderWay>,
    waiting: (hasUnsaved: boolean) => void,
  ): Promise<boolean> {
    tellOfFailure("");
    const work = await countWork();
    const files = (await findUnsaved()).flatMap((window) => window.files);
    if (files.length === 0 && KINDS.every((kind) => work[kind] === 0)) return true;
    const answered = ask({ files, work });
    waiting(files.length > 0);
    const choice = await answered;
    if (choice === "cancel") return false;
    if (choice === "save" && !(await saveAll(files))) return false;
    const [unsaved, workNow] = await Promise.all([findUnsaved(), countWork()]);
    // Asks again if files or work have appeared that the user hasn't agreed to lose.
    const answeredFor = choice === "discard" ? files : [];
    const hasNewFiles = unsaved.some((window) => window.files.some((file) => !answeredFor.includes(file)));
    const hasNewWork = KINDS.some((kind) => work[kind] === 0 && workNow[kind] > 0);
    if (hasNewFiles || hasNewWork) return mayQuit(countWork, waiting);
    await Promise.all(unsaved.map(({ page }) => request(page, "request-discard-all-unsaved-files")));
    return true;
  }

  return {
    /** Whether the program may end now. `waiting` is called when the user has to answer. */
    mayQuit,
    /**
     * Whether a window may be reloaded. The user is only asked if a model is writing a reply in it. Unsaved text isn't
     * lost, since it's restored after the reload.
     */
    mayRestart: async (page: Caller, generations: number): Promise<boolean> =>
      generations === 0 ||
      (await ask({ files: [], work: { generations, terminals: 0, backgroundTasks: 0 }, page })) !== "cancel",
    canBeAnswered: () => !windows.areAllClosed(),
    unsavedFiles: ({ pageId }: Caller, { reqId = 0, list }: { reqId?: number; list: string[] }) => {
      if (windows.has(pageId)) lastSaid.set(pageId, list);
      answers.get(reqId)?.(list);
    },
    discarded: ({ reqId }: { reqId: number }) => answers.get(reqId)?.([]),
    saved: ({ reqId, failed }: { reqId: number; failed: string[] }) => answers.get(reqId)?.(failed),
    chosen: answer,
  };
}

const KINDS = ["generations", "terminals", "backgroundTasks"] as const satisfies (keyof WorkUnderWay)[];

export type QuitExchange = ReturnType<typeof createQuitExchange>;
