import { randomUUID } from "node:crypto";
import { mkdir, realpath, rm } from "node:fs/promises";
import { join } from "node:path";
import {
  type AssistantMessageData,
  isModelsFailure,
  type SweBenchSessionInfo,
  type SweBenchSessionOptions,
} from "../../../contract";
import type { ToolUser } from "../../agent/tools/toolTable";
import type { Caller } from "../../channels";
import type { Project } from "../../storage/knownProjects";
import type { RunningTurn } from "../../turns/turns";
import { assertModel } from "../assertModel";
import { DockerError } from "../docker";
import type { BenchmarkNeeds } from "../needs";
import type { Instance } from "./catalogue";
import { copyCheckout, endSandbox, pullImage, readPatch, startSandbox } from "./checkout";
import { evaluate } from "./evaluate";
import type { Harness } from "./harness";
import { sessionTools } from "./sessionTools";

/** The work of a model on one task of the benchmark SWE-bench. */
interface Session extends SweBenchSessionInfo {
  instance: Instance;
  harness: Harness;
  options: SweBenchSessionOptions;
  folder: string;
  workDir: string;
  container: string;
  firstCommit: string;
  cancel: AbortController;
  rounds: number;
  /**
   * The chat that works on the task. It's stored here so that Vantre's window doesn't start a second chat when it's
   * reloaded.
   */
  chatId?: string;
  /**
   * Set while the session waits for the user to continue its chat: they have stopped the chat, or something has failed.
   */
  waitsAfter?: "stop" | "trouble";
  /** resolves when the solution has been tested; missing until the testing begins */
  concluded?: Promise<void>;
}

interface SessionNeeds extends BenchmarkNeeds {
  scratchRoot: string;
  harnessOf(instanceId: string): Promise<Harness>;
  makeFolder(name: string): Promise<string>;
}

/**
 * SWE-bench is a benchmark: a model has to solve tasks in real repositories. Each session has its own container and its
 * own window.
 */
export function createSessions(needs: SessionNeeds) {
  const { windows, projects, turns, agent, chats } = needs;
  const sessions = new Map<string, Session>();
  const preparing = new Set<AbortController>();
  let waitingForPlace: (() => void)[] = [];

  const find = (fits: (session: Session) => boolean) => [...sessions.values()].find(fits);
  const inFolder = (project?: Project) =>
    project ? find(({ workDir }) => workDir === project.folder) : undefined;
  const ofWindow = (id: string) => find(({ windowId }) => windowId === id);
  const atWork = () =>
    [...sessions.values()].filter(({ status }) => status === "running" || status === "evaluating");
  function get(sessionId: string): Session {
    const session = sessions.get(sessionId);
    if (!session) throw new Error("The session has ended.");
    return session;
  }
  /**
   * Whether another session may start. At most `parallel` sessions work at a time. Sessions that were paused
   * by a failure, such as a lost connection, aren't counted, so that a long run goes on without them. This
   * holds for at most `parallel` paused sessions.
   */
  function hasPlace(parallel: number): boolean {
    const inTrouble = atWork().filter(({ waitsAfter }) => waitsAfter === "trouble").length;
    return atWork().length - Math.min(inTrouble, parallel) < parallel;
  }
  function freePlace(): void {
    for (const wake of waitingForPlace) wake();
    waitingForPlace = [];
  }
  function closeWindow({ windowId, workDir }: Session): void {
    for (const page of windows.list())
      if (page.windowId === windowId && projects.of(windowId)?.folder === workDir) windows.close(page);
  }
  const stopChat = async ({ chatId }: Session) => {
    if (chatId && turns.running(chatId))
      await Promise.all([agent.runs.abortChat(chatId), turns.stop(chatId, { keepBackgroundTasks: false })]);
  };

  async function judge(session: Session, failure?: string): Promise<void> {
    const { instanceId, container, firstCommit, options, cancel } = session;
    session.status = "evaluating";
    try {
      if (failure) throw new Error(failure);
      windows.broadcast("swe-bench:evaluation-started", { instanceId });
      const result = await evaluate({
        ...session,
        modelName: options.modelName,
        patch: await readPatch(container, firstCommit),
        container: `${container}-tests`,
        scratchRoot: needs.scratchRoot,
        signal: cancel.signal,
      });
      session.status = "completed";
      windows.broadcast("swe-bench:evaluation-completed", { instanceId, result });
    } catch (error) {
      const text = cancel.signal.aborted ? "The session was ended." : (error as Error).message;
      const canRepeat = error instanceof DockerError && session.windowId && !cancel.signal.aborted;
      session.status = canRepeat ? "running" : "error";
      windows.broadcast("swe-bench:evaluation-error", { instanceId, error: text });
      if (canRepeat) return wait(session, text);
    }
    await endSandbox(container);
    freePlace();
    if (options.autoCloseOnComplete) closeWindow(session);
  }

  function conclude(session: Session | undefined, failure?: string): void {
    if (session?.status === "running") session.concluded = judge(session, failure);
  }

  /**
   * Called when something has failed that isn't the model's fault. Pauses the session until the user continues its
   * chat.
   */
  function wait(session: Session, reason: string): void {
    session.waitsAfter = "trouble";
    const { instanceId } = session;
    windows.broadcast("swe-bench:session-progress", { instanceId, step: `Paused: ${reason}`, progress: 100 });
    freePlace();
  }

  /**
   * When the model ends its reply, its work counts as done, and its solution is tested. Most models don't say that they
   * are done.
   */
  async function turnEnded({ project, chatId, page }: RunningTurn): Promise<void> {
    const session = inFolder(project);
    if (session?.chatId !== chatId || session.waitsAfter) return;
    // The session's window is reloading or closed. `onWindowClosed` ends a closed window's session a moment later.
    if (!windows.has(page.pageId)) return wait(session, "The session's window was loaded anew.");
    const reply = (await chats.history(project, chatId)).messages.at(-1)?.messageData as
      | AssistantMessageData
      | undefined;
    if (reply?.stopReason === "user_stop") return;
    if (reply?.stopReason === "error")
      workFailed(session, reply.errorMessage || "The model's request failed.");
    else conclude(session);
  }

  /** If the failure is the model's fault, its solution is tested as it is. Otherwise the session is paused. */
  function workFailed(session: Session, reason: string): void {
    if (isModelsFailure(reason)) conclude(session);
    else wait(session, reason);
  }

  async function end(session: Session): Promise<void> {
    session.cancel.abort();
    await stopChat(session);
    closeWindow(session);
    await session.concluded;
    await endSandbox(session.container);
    sessions.delete(session.sessionId);
    freePlace();
  }

  /** Called before each request to the model. */
  function admitRound(session: Session, user: ToolUser): void {
    const { modelName, maxAgentTurns } = session.options;
    if (++session.rounds > maxAgentTurns) {
      conclude(session);
      throw new Error(`The session has used up its ${maxAgentTurns} turns.`);
    }
    try {
      assertModel(user, [modelName]);
    } catch (error) {
      conclude(session, (error as Error).message);
      throw error;
    }
  }

  turns.onTurn({
    admitted({ project, chatId }) {
      const session = inFolder(project);
      if (!session) return;
      session.chatId ??= chatId;
      if (session.chatId === chatId) session.waitsAfter = undefined;
    },
    ended: (turn) => void turnEnded(turn).catch((error) => conclude(inFolder(turn.project), error.message)),
  });
  turns.onStop((chatId) => {
    const session = find((one) => one.chatId === chatId);
    if (session) session.waitsAfter = "stop";
  });
  windows.onWindowClosed((windowId) => {
    const session = ofWindow(windowId);
    if (!session) return;
    conclude(session, "The session's window was closed during the work.");
    // The session is kept until its solution has been tested. Meanwhile a new window may get the same id, and mustn't
    // count as the session's window.
    session.windowId = undefined;
    void Promise.resolve(session.concluded).then(() => end(session));
  });
  // Gives a session's chat its own tools. This runs before each request, so the requests are counted here too.
  agent.tools.addRule((tools, user) => {
    const session = inFolder(user.project);
    if (!session) return tools;
    if (user.signal) admitRound(session, user);
    if (session.status !== "running") return [];
    return sessionTools(tools, session.workDir, session.container, session.harness.exports);
  });

  return {
    list: (): SweBenchSessionInfo[] =>
      [...sessions.values()].map(({ sessionId, instanceId, status, windowId, waitsAfter }) => ({
        sessionId,
        instanceId,
        status: status === "running" && waitsAfter ? "waiting" : status,
        windowId,
      })),
    isBusy: () => sessions.size > 0 || preparing.size > 0,
    async prepare(instance: Instance, options: SweBenchSessionOptions): Promise<{ sessionId: string }> {
      const instanceId = instance.listed.instance_id;
      const sessionId = randomUUID();
      const cancel = new AbortController();
      const { signal } = cancel;
      const tell = (step: string, progress: number) =>
        windows.broadcast("swe-bench:session-progress", { instanceId, step, progress });
      let folder: string | undefined;
      preparing.add(cancel);
      try {
        tell("Fetching the test scripts...", 5);
        const harness = await needs.harnessOf(instanceId);
        tell("Pulling the image...", 20);
        const onOutput = (output: string) =>
          windows.broadcast("swe-bench:pull-progress", { instanceId, output });
        await pullImage(instance, { signal, onOutput });
        tell("Copying the repository...", 70);
        folder = await realpath(
          await needs.makeFolder(`${instanceId.slice(0, 60)}-${sessionId.slice(0, 8)}`),
        );
        const workDir = join(folder, "app");
        const container = `vantre-swe-${sessionId}`;
        await mkdir(workDir);
        const firstCommit = await copyCheckout(instance, container, workDir, signal);
        const place = { folder, workDir, container, firstCommit };
        sessions.set(sessionId, {
          sessionId,
          instanceId,
          status: "prepared",
          instance,
          harness,
          options,
          cancel,
          rounds: 0,
          ...place,
        });
        tell("Waiting to start...", 100);
        return { sessionId };
      } catch (error) {
        if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {});
        throw error;
      } finally {
        preparing.delete(cancel);
      }
    },
    async openWindow(sessionId: string): Promise<void> {
      while (!hasPlace(get(sessionId).options.parallelSessions || 1))
        await new Promise<void>((wake) => waitingForPlace.push(wake));
      const session = get(sessionId);
      if (session.status !== "prepared") return;
      session.status = "running";
      try {
        await startSandbox(session.instance, session.container, session.workDir);
        session.cancel.signal.throwIfAborted();
        session.windowId = windows.expectPage(null);
        await projects.bind(session.windowId, session.workDir);
        await needs.showWindow(session.windowId);
      } catch (error) {
        await end(session);
        throw error;
      }
    },
    pageListens(page: Caller): void {
      const session = ofWindow(page.windowId);
      if (!session || session.chatId) return;
      const { sessionId, instanceId, workDir, instance, options } = session;
      const { modelName, reasoningEffort } = options;
      const start = {
        sessionId,
        instanceId,
        workDir,
        modelName,
        reasoningEffort,
        problemStatement: instance.statement,
      };
      windows.send(page, "swe-bench:session-started", start);
    },
    report(page: Caller, failure?: string): void {
      const session = ofWindow(page.windowId);
      if (!session) return;
      // After a failure, the user can continue the session in its chat. If the session has no chat yet, the failure
      // ends it.
      if (failure && session.chatId) workFailed(session, failure);
      else conclude(session, failure);
    },
    async patchOf(sessionId: string): Promise<string> {
      const { container, firstCommit } = get(sessionId);
      return (await readPatch(container, firstCommit)).toString();
    },
    async end(sessionId: string): Promise<void> {
      if (sessions.has(sessionId)) await end(get(sessionId));
    },
    async close(): Promise<void> {
      for (const cancel of preparing) cancel.abort();
      await Promise.all([...sessions.values()].map(end));
    },
  };
}
