import type { CompanionMessage, CompanionResponseMode } from "../../../contract";
import { saveCompanionConfig } from "../../core";
import { i18n } from "../../i18n";
import { type CompanionProjectHistory, changeHistory, readHistories } from "./histories";
import { hydrateMode, useCompanionSessionStore } from "./sessionStore";

const COMPANION_MESSAGE_LIMIT = 500;
const SOFT_PAUSE_MS = 30_000;
const IDLE_CLOSE_MS = 300_000;
const RECAP_MS = 3000;

interface CompanionRuntime {
  start(saved: Partial<CompanionProjectHistory>): Promise<void>;
  requestRecap(): Promise<string>;
  end(): void;
}

type CloseReason = "user-dismiss" | "idle-timeout" | "project-switch" | "shutdown";

const { getState, setState } = useCompanionSessionStore;
const keyOf = (root: string) => root.trim() && root.replace(/\/+$/, "");
const completed = (messages: CompanionMessage[]) =>
  messages.map((message) => ({ ...message, isComplete: true }));

/** Owns the transcript, the life of a session and what is kept of it. */
class CompanionSessionController {
  private runtime?: CompanionRuntime;
  private timer?: ReturnType<typeof setTimeout>;
  /** openings and closings follow one another */
  private steps: Promise<unknown> = Promise.resolve();
  private tourOfferedAt?: number;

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
    // A page that leaves can't wait for the host, so the history is kept up as the talk goes.
    void this.save();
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
      await this.closeNow("project-switch");
      const saved: Partial<CompanionProjectHistory> =
        (await readHistories().catch(() => undefined))?.[key] ?? {};
      const messages = completed(saved.messages ?? []).slice(-COMPANION_MESSAGE_LIMIT);
      this.tourOfferedAt = saved.tourOfferedAt;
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

  resume(): void {
    if (getState().lifecycleState === "soft-paused") setState({ lifecycleState: "active" });
    this.armSoftPause();
  }

  close = ({ reason }: { reason: CloseReason }): Promise<void> => this.inTurn(() => this.closeNow(reason));

  markTourOffered(): void {
    this.tourOfferedAt ??= Date.now();
  }

  /** Also ends the conversation, which would otherwise go on knowing what was cleared. */
  clearProject(projectRoot: string): Promise<void> {
    return this.inTurn(async () => {
      this.endSession();
      await changeHistory(keyOf(projectRoot), () => undefined);
    });
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    const done = this.steps.then(step);
    this.steps = done.catch(() => {});
    return done;
  }

  private async closeNow(reason: CloseReason): Promise<void> {
    const { lifecycleState, messages } = getState();
    if (lifecycleState === "closed") return;
    const asked = reason !== "shutdown" && messages.length > 0 ? this.runtime?.requestRecap() : undefined;
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, RECAP_MS));
    await this.save(await Promise.race([asked?.catch(() => undefined), late]));
    this.endSession();
  }

  private endSession(): void {
    clearTimeout(this.timer);
    this.runtime?.end();
    this.runtime = undefined;
    setState({ lifecycleState: "closed", activeProjectRoot: null, messages: [], livePartial: null });
  }

  private async save(recap?: string): Promise<void> {
    const { activeProjectRoot } = getState();
    if (!activeProjectRoot) return;
    await changeHistory(activeProjectRoot, (before) => {
      // Read now: meanwhile the session may have been cleared, or everything forgotten.
      const now = getState();
      if (now.activeProjectRoot !== activeProjectRoot) return before;
      return {
        messages: completed(now.messages),
        recap: now.messages.length ? (recap ?? before?.recap ?? "") : "",
        lastClosedAt: Date.now(),
        tourOfferedAt: this.tourOfferedAt,
      };
    });
  }

  private change(id: string, changeIn: (message: CompanionMessage) => Partial<CompanionMessage>): void {
    setState(({ messages }) => ({
      messages: messages.map((message) =>
        message.id === id ? { ...message, ...changeIn(message) } : message,
      ),
    }));
  }

  /** The panel stays open, so it says why it takes no message, and offers a new start. */
  private async closeIdle(): Promise<void> {
    await this.close({ reason: "idle-timeout" });
    if (getState().panelStatus === "idle")
      setState({ panelError: { message: i18n.t("common:companion.errors.unknown-conversation") } });
  }

  private armSoftPause(): void {
    if (getState().lifecycleState !== "active") return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      setState({ lifecycleState: "soft-paused" });
      this.timer = setTimeout(() => void this.closeIdle(), IDLE_CLOSE_MS);
    }, SOFT_PAUSE_MS);
  }
}

const controller = new CompanionSessionController();
export const getCompanionSessionController = () => controller;
