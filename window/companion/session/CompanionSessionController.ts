/*
 * Runs the life of a conversation: it starts a runtime with a project's stored history, collects
 * the messages in the session store and saves them through the host. Opening, closing and clearing
 * pass through one promise chain, so a new session starts only after the old one has ended. A turn
 * is built with `startTurn`, `appendDelta` and `completeTurn`, linked by the id that the first
 * returns. Silence first pauses the session and then ends it.
 */
import type { CompanionHistory, CompanionMessage, CompanionResponseMode } from "../../../contract";
import { invokeIpc, saveCompanionConfig } from "../../core";
import { i18n } from "../../i18n";
import { hydrateMode, useCompanionSessionStore } from "./sessionStore";
import { keepUnfinished, takeUnfinished } from "./unfinished";

const COMPANION_MESSAGE_LIMIT = 500;
const SOFT_PAUSE_MS = 30_000;
/**
 * Counted from the soft pause, not from the last activity, so a silent session ends after 30 + 300
 * = 330 seconds.
 */
const IDLE_CLOSE_MS = 300_000;
const RECAP_MS = 3000;

interface CompanionRuntime {
  start(saved: Partial<CompanionHistory>): Promise<void>;
  requestRecap(): Promise<string>;
  end(): void;
}

const { getState, setState } = useCompanionSessionStore;
/**
 * Removes trailing slashes so that "/work/app/" and "/work/app" share one history. A blank root
 * gives "", which `open` takes as no project.
 */
const keyOf = (root: string) => root.trim() && root.replace(/\/+$/, "");
/**
 * No more text will arrive for a stored message. If it stayed incomplete, the panel would count as
 * busy after every reopening.
 */
const completed = (messages: CompanionMessage[]) =>
  messages.map((message) => ({ ...message, isComplete: true }));

/** Adds to the stored history of a project, by default the open one. */
async function keep(
  { messages = [], ...rest }: Partial<CompanionHistory>,
  projectRoot = getState().activeProjectRoot,
): Promise<void> {
  if (!projectRoot) return;
  // A failed save is ignored, so opening and closing go on without it.
  await invokeIpc("companion:add-to-history", { projectRoot, messages: completed(messages), ...rest }).catch(
    () => {},
  );
}

/** Manages the transcript, the start and end of a session, and its stored history. */
class CompanionSessionController {
  /**
   * Set only after `start` has succeeded.
   */
  private runtime?: CompanionRuntime;
  /**
   * Holds the pause timer or the closing timer that follows it, so clearing this one field stops
   * either.
   */
  private timer?: ReturnType<typeof setTimeout>;
  /** runs openings and closings one after another */
  private steps: Promise<unknown> = Promise.resolve();
  private takenAlong?: { to: string; messages: CompanionMessage[] };

  startTurn({
    from,
    via = "text",
  }: {
    from: CompanionMessage["role"];
    via?: CompanionMessage["via"];
  }): string {
    const message = {
      id: crypto.randomUUID(),
      role: from,
      text: "",
      createdAt: Date.now(),
      isComplete: false,
      via,
    };
    // Keeps the newest messages: with 500 present, adding one drops the oldest.
    setState(({ messages }) => ({ messages: [...messages, message].slice(-COMPANION_MESSAGE_LIMIT) }));
    this.armSoftPause();
    return message.id;
  }

  appendDelta(id: string, delta: string): void {
    if (!delta) return;
    this.change(id, ({ text }) => ({ text: text + delta }));
    this.armSoftPause();
  }

  completeTurn(id: string): void {
    this.change(id, () => ({ isComplete: true }));
    // Saved at once, because a page that is being closed can't wait for the host.
    void keep({ messages: getState().messages.filter((message) => message.id === id) });
  }

  addTurn(from: CompanionMessage["role"], text: string, via?: CompanionMessage["via"]): void {
    const id = this.startTurn({ from, via });
    this.appendDelta(id, text);
    this.completeTurn(id);
  }

  async setMode(mode: CompanionResponseMode): Promise<void> {
    hydrateMode(mode);
    await saveCompanionConfig({ responseMode: mode });
  }

  open(projectRoot: string, runtime: CompanionRuntime): Promise<void> {
    return this.inTurn(async () => {
      const key = keyOf(projectRoot);
      if (!key) return;
      // Must come before the history is read, because closing can still add messages and a recap,
      // possibly to the same project.
      await this.closeNow();
      const takenAlong = takeUnfinished(key);
      if (this.takenAlong?.to === key) takenAlong.push(...this.takenAlong.messages);
      this.takenAlong = undefined;
      // The host leaves out messages that were cleared in the meantime.
      if (takenAlong.length > 0) await keep({ messages: takenAlong }, key);
      // Read after the messages taken along were stored, so that they are part of the result. If
      // reading fails, the session starts with an empty transcript.
      const saved = await invokeIpc("companion:read-history", { projectRoot: key }).catch(() => undefined);
      const messages = completed(saved?.messages ?? []).slice(-COMPANION_MESSAGE_LIMIT);
      // The store is active before `start` runs, so turns that begin during the start are added to
      // the loaded messages and not overwritten by them.
      setState({ lifecycleState: "active", activeProjectRoot: key, messages, livePartial: null });
      try {
        await runtime.start({ ...saved, messages });
      } catch (cause) {
        setState({ lifecycleState: "closed", activeProjectRoot: null });
        throw new Error("companion-runtime-start-failed", { cause });
      }
      this.runtime = runtime;
      this.armSoftPause();
    });
  }

  /**
   * Continues the conversation in the project that the user has just asked to open, starting with their last message.
   */
  takeAlong(projectRoot: string): void {
    const { messages, activeProjectRoot } = getState();
    const to = keyOf(projectRoot);
    if (to === activeProjectRoot) return;
    // Copied now, because closing the old session empties the transcript. Of user, assistant,
    // user, assistant, the last two are taken.
    this.takenAlong = { to, messages: messages.slice(messages.findLastIndex(({ role }) => role === "user")) };
  }

  isTakenAlong = (): boolean => this.takenAlong !== undefined;

  /**
   * Has no effect on a closed session, since `armSoftPause` only works on an active one.
   */
  resume(): void {
    if (getState().lifecycleState === "soft-paused") setState({ lifecycleState: "active" });
    this.armSoftPause();
  }

  close = (): Promise<void> => this.inTurn(() => this.closeNow());

  markTourOffered = (): void => void keep({ tourOfferedAt: Date.now() });

  /** Also ends the conversation, which would otherwise still know the cleared messages. */
  clearProject(projectRoot: string): Promise<void> {
    return this.inTurn(async () => {
      // Unlike `closeNow`, this neither asks for a recap nor saves anything, as both would add to
      // the history that is about to be cleared.
      this.endSession();
      await invokeIpc("companion:clear-history", { projectRoot: keyOf(projectRoot) }).catch(() => {});
    });
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    const done = this.steps.then(step);
    // The caller gets `done` with its failure, but the chain continues from a promise that has
    // caught it. Otherwise one failed opening would block every later step.
    this.steps = done.catch(() => {});
    return done;
  }

  private async closeNow(): Promise<void> {
    const { lifecycleState, messages } = getState();
    if (lifecycleState === "closed") return;
    // An empty conversation gets no recap, and the race below then ends at once instead of after
    // three seconds.
    const asked = messages.length > 0 ? this.runtime?.requestRecap() : undefined;
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, RECAP_MS));
    const recap = await Promise.race([asked?.catch(() => undefined), late]);
    // Completed messages were already saved by `completeTurn`. The store is read again because
    // messages may have changed during the wait.
    await keep({
      messages: getState().messages.filter(({ isComplete }) => !isComplete),
      recap: recap || undefined,
    });
    this.endSession();
  }

  private endSession(): void {
    clearTimeout(this.timer);
    this.runtime?.end();
    this.runtime = undefined;
    setState({ lifecycleState: "closed", activeProjectRoot: null, messages: [], livePartial: null });
  }

  private change(id: string, changeIn: (message: CompanionMessage) => Partial<CompanionMessage>): void {
    setState(({ messages }) => ({
      messages: messages.map((message) =>
        message.id === id ? { ...message, ...changeIn(message) } : message,
      ),
    }));
  }

  /** Ends the conversation but leaves the panel open, which then says so and offers a new start. */
  async breakOff(): Promise<void> {
    await this.close();
    // A new session may be connecting by now, and its panel shouldn't show this message.
    if (getState().panelStatus === "idle")
      setState({ panelError: { message: i18n.t("common:companion.errors.unknown-conversation") } });
  }

  private armSoftPause(): void {
    // New text doesn't restart the timer of a soft-paused session; `resume` has to make it active
    // first.
    if (getState().lifecycleState !== "active") return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      setState({ lifecycleState: "soft-paused" });
      this.timer = setTimeout(() => void this.breakOff(), IDLE_CLOSE_MS);
    }, SOFT_PAUSE_MS);
  }
}

const controller = new CompanionSessionController();
// A page that is going away can't wait for the steps of `close`, so the messages are set aside
// here and the next `open` of the project picks them up.
window.addEventListener("pagehide", () => {
  const { activeProjectRoot, messages } = getState();
  if (activeProjectRoot) keepUnfinished(activeProjectRoot, messages);
});
export const getCompanionSessionController = () => controller;
