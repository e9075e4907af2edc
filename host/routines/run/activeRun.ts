import { randomUUID } from "node:crypto";
import {
  PermissionMode,
  ROUTINE_FAILURE_MESSAGES,
  type Routine,
  type RoutinePermission,
  type RoutineRun,
  type RunProgress,
  readRunConfigSnapshot,
} from "../../../contract";
import { type AwakeTimer, startAwakeTimer } from "../../../contract/awakeTimer";
import type { Caller } from "../../channels";
import type { Project } from "../../storage/knownProjects";
import type { Windows } from "../../windows/windows";
import type { Place } from "../place/preparePlace";
import type { ChatWork } from "./chatWork";
import { failed, type Outcome, RunFailure, stopped } from "./outcome";
import type { RunPage } from "./runPages";

const READY_MS = 30_000;
const SILENCE_MS = 90_000;
const LONGEST_MS = 60 * 60_000;

export interface RunSteps {
  windows: Pick<Windows, "send">;
  chatWork: ChatWork;
  studioProject(): string | null;
  /** waits until the run's record is on disk, and then prepares the folder in which the run works */
  begin(): Promise<{ place: Place; workplace: Project }>;
  openPage(folder: string): Promise<RunPage>;
  save(): Promise<void>;
  storeOutcome(outcome: Outcome): Promise<void>;
  reportFailure(error: unknown): void;
}

type Reported = Outcome & { deferred?: true };

const MODES: Record<RoutinePermission, PermissionMode> = {
  readonly: PermissionMode.ReadOnly,
  all: PermissionMode.EverythingYes,
};

/**
 * A routine is a task that an agent does at set times. This is one run of it. The run's chat works in a hidden page of
 * Vantre, which reports the progress. If several things end the run, only the first outcome counts.
 */
export class ActiveRun {
  /** settles when the outcome is on disk */
  readonly stored: Promise<void>;
  /** settles when the run's commands and agents have ended and its page is closed */
  readonly finished: Promise<void>;
  /** the project in which the run works, once its folder is ready */
  workplace: Project | undefined;
  /** the id of the run's chat, which is made before the page opens */
  chatId: string | undefined;
  private readonly ending = new AbortController();
  private decide: (outcome: Outcome) => void = () => {};
  private opened: Promise<RunPage> | undefined;
  private page: Caller | undefined;
  private takeReport: ((outcome: Reported) => void) | undefined;
  private begun: Promise<void> | undefined;
  /**
   * whether the routine's prompt was answered; from then on, the run only waits for the agents that its chat has
   * started
   */
  private isTurnDone = false;
  private silence: AwakeTimer | undefined;

  constructor(
    readonly record: RoutineRun,
    private readonly routine: Routine,
    private readonly steps: RunSteps,
  ) {
    const limit = startAwakeTimer(LONGEST_MS, () => this.end(this.isTurnDone ? DONE : failed("timedOut")));
    this.stored = new Promise<Outcome>((resolve) => {
      this.decide = resolve;
    }).then((outcome) => {
      limit.stop();
      return steps.storeOutcome(outcome).catch(steps.reportFailure);
    });
    this.finished = this.stored.then(() => this.cleanUp()).catch(steps.reportFailure);
    this.work().then(
      (outcome) => this.end(outcome),
      (error) => this.fail(error),
    );
  }

  get isOver(): boolean {
    return this.ending.signal.aborted;
  }

  isIn({ pageId }: Caller): boolean {
    return this.page?.pageId === pageId;
  }

  end(outcome: Outcome): void {
    this.ending.abort();
    this.silence?.stop();
    this.decide(outcome);
  }

  stop(): Promise<void> {
    this.end(stopped("stoppedByYou"));
    return this.stored;
  }

  async report(from: Caller, progress: RunProgress): Promise<void> {
    if (!this.isIn(from) || this.isOver || !this.takeReport) return;
    this.silence?.refresh();
    if ("status" in progress) return this.takeReport(progress);
    if (!("chatSessionId" in progress)) return;
    this.record.chat_session_id ??= progress.chatSessionId;
    await this.steps.save();
  }

  private fail(error: unknown): void {
    if (this.isOver) return;
    const isNamed = error instanceof RunFailure;
    if (!isNamed || error.cause) this.steps.reportFailure(isNamed ? error.cause : error);
    this.end(isNamed ? { status: "failed", note: error.message } : failed("workspaceFailed"));
  }

  private async work(): Promise<Outcome> {
    const { place, workplace } = await this.steps.begin();
    this.workplace = workplace;
    this.record.config_snapshot_json = JSON.stringify(place);
    await this.steps.save();

    const permissionMode = MODES[this.routine.permission_mode];
    if (permissionMode === undefined) throw new RunFailure(ROUTINE_FAILURE_MESSAGES.badPermission);
    this.chatId = randomUUID();
    const chat = { id: this.chatId, title: this.routine.name, permissionMode };
    this.begun = this.steps.chatWork.begin(workplace, chat, (outcome) => this.end(outcome));
    await this.begun;

    let outcome = await this.runInNewPage(workplace.folder, this.chatId);
    // The page couldn't take the chat. Nothing has run yet, so a new page can try without repeating anything.
    if (outcome.deferred && !this.record.chat_session_id) {
      await this.closePage();
      outcome = await this.runInNewPage(workplace.folder, this.chatId);
    }
    const chatId = this.record.chat_session_id;
    if (outcome.status !== "done" || !chatId) return outcome;
    // When one of the chat's agents has ended, the model writes another reply to use its result. Only this page can ask
    // for that reply, so it stays open until all agents are done.
    this.isTurnDone = true;
    const crash = (await this.opened)?.gone.then(() => failed("windowCrashed"));
    const crashed = await Promise.race([this.steps.chatWork.rests(chatId, this.ending.signal), crash]);
    if (crashed) return crashed;
    // The page doesn't report how these later replies ended, so `lastFailure` looks in the chat.
    const note = await this.steps.chatWork.lastFailure(workplace, chatId);
    return note ? { status: "failed", note } : DONE;
  }

  private async runInNewPage(folder: string, chatId: string): Promise<Reported> {
    this.ending.signal.throwIfAborted();
    this.opened = this.steps.openPage(folder);
    const { ready, gone } = await this.opened;
    this.ending.signal.throwIfAborted();
    this.endAfterSilence(READY_MS, failed("windowUnavailable"));
    const page = await Promise.race([ready, gone]);
    this.ending.signal.throwIfAborted();
    if (!page) return failed("windowUnavailable");

    this.page = page;
    this.endAfterSilence(SILENCE_MS, failed("gotStuck"));
    const outcome = await new Promise<Reported>((resolve) => {
      this.takeReport = resolve;
      void gone.then(() => resolve(failed("windowCrashed")));
      const { name, instructions, model_preset, permission_mode } = this.routine;
      this.steps.windows.send(page, "routines:due", {
        runId: this.record.id,
        routine: { name },
        chatId,
        prompt: instructions,
        modelPreset: model_preset,
        permissionMode: MODES[permission_mode],
        targetProject: folder,
        project: readRunConfigSnapshot(this.record).project ?? null,
        studioProject: this.steps.studioProject(),
      });
    });
    this.takeReport = undefined;
    this.silence?.stop();
    return outcome;
  }

  private endAfterSilence(ms: number, outcome: Outcome): void {
    this.silence?.stop();
    this.silence = startAwakeTimer(ms, () => this.end(outcome));
  }

  /**
   * Ends all programs and agents that the run has left running, even after a success. Otherwise, the servers started by
   * runs would pile up.
   */
  private async cleanUp(): Promise<void> {
    const { id: runId, chat_session_id: chatId } = this.record;
    if (this.page && (this.takeReport || this.record.status === "stopped"))
      this.steps.windows.send(this.page, "routines:stop", { runId, sessionId: chatId ?? undefined });
    try {
      await this.begun?.catch(() => {});
      if (this.workplace && this.chatId) await this.steps.chatWork.end(this.workplace, this.chatId);
    } finally {
      await this.closePage();
    }
  }

  private async closePage(): Promise<void> {
    const { opened } = this;
    this.opened = this.page = undefined;
    await (await opened?.catch(() => null))?.close();
  }
}

const DONE: Outcome = { status: "done", note: null };
