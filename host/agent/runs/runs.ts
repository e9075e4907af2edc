import type { LLMRequestPayload, ModelPreset } from "../../../contract";
import type { Caller } from "../../channels";
import { shortAnswerLimit } from "../../models/callOptions";
import type { Project } from "../../storage/knownProjects";
import type { Turns } from "../../turns/turns";
import type { Page, Windows } from "../../windows/windows";
import type { Actor } from "../actor";
import type { LoopEvent } from "../loop/events";
import { LoopFailure } from "../loop/loopFailure";
import { hideSecrets } from "../loop/providerFailure";
import { Steering } from "../loop/steering";
import type { ChatModes } from "../permissions/chatModes";
import { HOST_QUITS, PAGE_GONE } from "../permissions/permissionRequests";
import type { RunLoop } from "../runLoop";
import { agentModelsOf } from "../tasks/agentModels";
import type { CallRecords } from "./callRecords";
import type { createPromptHooks } from "./promptHooks";
import type { createTurnNews } from "./turnNews";

/** The request of a Vantre window to a model, for as long as the host works on it. */
interface Run {
  id: string;
  chatId?: string;
  project?: Project;
  page: Caller;
  preset: ModelPreset;
  /** holds what the user writes while the model is working, until the model can read it */
  steering: Steering;
  abort: AbortController;
  /** the window gets no more events of this run */
  isMuted: boolean;
  ended: Promise<void>;
}

export interface Runs {
  /** Begins to work on a request and returns at once. The answer follows as events. */
  start(page: Caller, request: LLMRequestPayload, project?: Project): void;
  abort(requestId: string): void;
  abortChat(chatId: string): Promise<void>;
  abortAll(): Promise<void>;
  /** resolves when the stopped runs of a chat have ended; the records of their tool calls are then complete */
  waitForStopped(chatId: string): Promise<void>;
  setBudget(requestId: string, budget: Pick<ModelPreset, "max_tokens" | "max_completion_tokens">): void;
  /** undefined if the request has ended or was stopped */
  steeringOf(requestId: string): Steering | undefined;
}

export interface RunServices {
  windows: Windows;
  turns: Pick<Turns, "running" | "setProgress" | "onCalledBack">;
  runLoop: RunLoop;
  pathsOf(project: Project, chatId: string): Actor["paths"];
  modes: ChatModes;
  callRecords: CallRecords;
  withPromptHooks: ReturnType<typeof createPromptHooks>;
  newsOf: ReturnType<typeof createTurnNews>;
}

const EARLY_ABORT_MS = 5000;
const REMEMBERED_IDS = 500;

export function createRuns({
  windows,
  turns,
  runLoop,
  pathsOf,
  modes,
  callRecords,
  withPromptHooks,
  newsOf,
}: RunServices): Runs {
  const runs = new Map<string, Run>();
  /**
   * The ids of the latest requests that have arrived. An abort can arrive before its request. Its id is then kept in
   * `abortedEarly`, so that the request is stopped when it comes.
   */
  const seen = new Set<string>();
  const abortedEarly = new Set<string>();

  function remember(id: string): void {
    seen.delete(id);
    seen.add(id);
    if (seen.size > REMEMBERED_IDS) seen.delete(seen.values().next().value as string);
  }

  /** Whether nobody waits for the answer: a routine asks for it, or the program itself, such as for a plan's task. */
  function isUnattended({ chatId, page }: Run): boolean {
    const turn = chatId && turns.running(chatId);
    return (
      (turn && turn.userPrompt === undefined) ||
      windows.list("routine-executor").some(({ pageId }) => pageId === page.pageId)
    );
  }

  async function actorOf(run: Run, request: LLMRequestPayload): Promise<Actor | undefined> {
    const { project } = run;
    const { chatId, disableTools, disableDAGTools, skillSearch, benchmarkMode } = request;
    if (!project || !chatId || disableTools) return undefined;
    await modes.begin(project, chatId, request.permissionMode);
    return {
      chatId,
      project,
      page: run.page,
      paths: pathsOf(project, chatId),
      models: agentModelsOf(request),
      options: { disableDAGTools, skillSearch, benchmarkMode },
      mode: () => modes.of(chatId),
    };
  }

  /**
   * Sends the request to the model and passes the answer on to the window. If the window has sent the same request
   * again, `before` is the earlier run. That run must end first.
   */
  async function work(run: Run, before: Run | undefined, request: LLMRequestPayload): Promise<void> {
    // The window must first learn that its request was accepted, or it would ignore the events.
    await new Promise(setImmediate);
    await before?.ended;
    const { id, project, page, preset, steering, abort } = run;
    const { chatId, assistantMsgId } = request;
    const record =
      project && chatId && assistantMsgId ? callRecords.recorder(project, chatId, assistantMsgId) : undefined;
    const send = (event: LoopEvent) => {
      record?.(event);
      if (!run.isMuted) windows.send(page, "llm:response", { id, ...event });
      if (event.userInjectionApplied) steering.confirm();
    };
    try {
      const actor = await actorOf(run, request);
      const { preparationToken: token } = request;
      const { usage } = await runLoop({
        preset,
        helper: request.helperModelPreset,
        standIn: request.standInPreset && sizedFor(request, request.standInPreset),
        messages: await withPromptHooks(request, abort.signal),
        project,
        actor,
        givesWay: request.utilityRequest,
        worksFor: project && chatId && !request.utilityRequest ? { chatId, project } : undefined,
        news: actor && token ? newsOf({ ...actor, token, page }) : undefined,
        steering,
        signal: abort.signal,
        emit: send,
        // If an answer reaches the output limit, the model can be asked to go on. That's only done for the reply in a
        // chat. The answers to small tasks, such as a title, should stay short.
        finishesAnswers: assistantMsgId !== undefined,
        isUnattended: isUnattended(run),
      });
      send({ done: true, usage });
    } catch (error) {
      const usage = error instanceof LoopFailure ? error.usage : undefined;
      send({ error: hideSecrets((error as Error).message || String(error), secretsOf(request)), usage });
    } finally {
      steering.end();
      if (runs.get(id) === run) runs.delete(id);
    }
  }

  function end(run: Run, reason: unknown): Promise<void> {
    run.abort.abort(reason);
    return run.ended;
  }

  turns.onCalledBack((chatId, message) => {
    for (const run of runs.values()) if (run.chatId === chatId) run.steering.remove(message);
  });
  windows.onPageGone((gone: Page) => {
    for (const run of runs.values()) if (run.page.pageId === gone.pageId) end(run, PAGE_GONE);
  });

  return {
    start(page, request, project) {
      const { id, modelPreset, messages } = request;
      if (typeof id !== "string" || !modelPreset?.model || !Array.isArray(messages))
        throw new Error("The request names no model or no messages.");
      const before = runs.get(id);
      if (before) {
        before.isMuted = true;
        before.abort.abort("The request was sent again.");
      }
      remember(id);
      const run: Run = {
        id,
        chatId: request.chatId,
        project,
        page,
        preset: sizedFor(request, modelPreset),
        steering: new Steering((message, progress) => {
          if (request.chatId) turns.setProgress(request.chatId, message, progress);
        }),
        abort: new AbortController(),
        isMuted: false,
        ended: Promise.resolve(),
      };
      if (abortedEarly.delete(id)) run.abort.abort("The request was stopped before it came.");
      runs.set(id, run);
      run.ended = work(run, before, request);
    },
    abort(requestId) {
      const run = runs.get(requestId);
      if (run) return void end(run, "The request was stopped.");
      if (seen.has(requestId)) return;
      abortedEarly.add(requestId);
      setTimeout(() => abortedEarly.delete(requestId), EARLY_ABORT_MS).unref();
    },
    abortChat: async (chatId) => {
      const ofChat = [...runs.values()].filter((run) => run.chatId === chatId);
      await Promise.all(ofChat.map((run) => end(run, "The chat was stopped.")));
    },
    waitForStopped: async (chatId) => {
      const ending = [...runs.values()].filter((run) => run.chatId === chatId && run.abort.signal.aborted);
      await Promise.all(ending.map(({ ended }) => ended));
    },
    abortAll: async () => {
      // The windows get no more events, or they would take the interrupted replies for finished ones.
      for (const run of runs.values()) run.isMuted = true;
      await Promise.all([...runs.values()].map((run) => end(run, HOST_QUITS)));
    },
    setBudget: (requestId, budget) => {
      const preset = runs.get(requestId)?.preset;
      if (!preset) return;
      preset.max_tokens = budget.max_tokens ?? preset.max_tokens;
      preset.max_completion_tokens = budget.max_completion_tokens ?? preset.max_completion_tokens;
    },
    steeringOf: (requestId) => {
      const run = runs.get(requestId);
      return run?.abort.signal.aborted ? undefined : run?.steering;
    },
  };
}

/**
 * Lowers the output limit for small tasks. Some providers refuse a request if the user's credit doesn't cover the
 * longest possible answer.
 */
const sizedFor = ({ utilityRequest }: LLMRequestPayload, preset: ModelPreset): ModelPreset =>
  utilityRequest ? { ...preset, max_completion_tokens: shortAnswerLimit(preset) } : { ...preset };

const secretsOf = ({
  modelPreset,
  helperModelPreset,
  standInPreset,
  availableProviders = [],
}: LLMRequestPayload): string[] =>
  [modelPreset, helperModelPreset, standInPreset, ...availableProviders].flatMap((one) => one?.apiKey ?? []);
