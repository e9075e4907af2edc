import { allowsFileWrites, PermissionMode } from "../../../contract";
import { type ChatSessionState, chatStore, promptInputStore } from "../../chat";
import { LogCategory, logger, readKeptDescription, sleep } from "../../core";
import { buildProjectInstructionsSection, orchestrationService, readPrompt } from "../../engine";
import { fetchSkills } from "../../extensions";
import { lastReplyOf, turnProgressFingerprint } from "./lastReply";

const TICK_MS = 1000;
const HEARTBEAT_MS = 20_000;
const STALL_MS = 120_000;
const ERROR_TICKS = 3;

const PREAMBLE =
  "[Unattended scheduled run] No user is present and none will respond. Never ask questions or wait for input; make reasonable decisions yourself and record them in your final summary.";

const IN_WORKTREE =
  "This folder is a new Git checkout of the user's project, made for this run. It holds only what is committed, so other files, skills and settings are missing. If the task needs one of them, tell the user that it has to be committed first.";

/** Said only where the agent may run commands, since a refused one ends the run. */
const COMMIT_THERE =
  " Only commits leave this folder: if you change files, commit them at the end, with nothing else.";

export interface UnattendedTurn {
  chatId: string;
  prompt: string;
  mode: PermissionMode;
  targetProject: string;
  project: string | null;
  studioProject: string | null;
  /** the run was stopped */
  signal: AbortSignal;
  heartbeat(): void;
}

/**
 * Sends the prompt and waits for the reply to end or stall. Whether an "ended" turn succeeded is stored in its chat.
 */
export async function runUnattendedTurn(turn: UnattendedTurn): Promise<"ended" | "stalled"> {
  let isOver = false;
  try {
    return await Promise.race([send(turn), watch(turn, () => isOver)]);
  } finally {
    isOver = true;
  }
}

/** The system prompt contains the instructions of the folder in which the run works. Those of its project are added here. */
async function preambleOf({ mode, targetProject, project, studioProject }: UnattendedTurn): Promise<string> {
  const inWorktree = mode === PermissionMode.EverythingYes ? IN_WORKTREE + COMMIT_THERE : IN_WORKTREE;
  const preamble = project ? `${PREAMBLE} ${inWorktree}` : PREAMBLE;
  if (!studioProject || studioProject === targetProject) return preamble;
  return `${await buildProjectInstructionsSection(studioProject)}\n\n${preamble}`;
}

async function send(turn: UnattendedTurn): Promise<"ended"> {
  const { chatId, prompt, mode, targetProject, studioProject, signal } = turn;
  // Otherwise, the run would get the instructions of the workspace that this page happens to show.
  promptInputStore.getState().settleIn(chatId, studioProject ? "studio" : "code");
  // Loaded first, because the prompt lists the skills and the page may have just started.
  await fetchSkills();
  const systemPreamble = await preambleOf(turn);
  const message = await readPrompt(chatId, prompt, { project: targetProject });
  const appDescription = await readKeptDescription(turn.project ?? targetProject);
  if (signal.aborted) return "ended";
  await orchestrationService.handleUserMessage({
    sessionId: chatId,
    ...message,
    systemPreamble,
    currentPath: targetProject,
    appDescription,
    workflowMode: "agentic",
    fileEditingAllowed: allowsFileWrites(mode),
    permissionMode: mode,
    disableDAGOrchestration: true,
  });
  return "ended";
}

/** Whether the turn waits for a known reason, such as a rate limit. The host ends such waits itself. */
const isWaiting = (state: ChatSessionState | null): boolean =>
  Boolean(
    state?.rateLimitWait ||
      state?.contextCompacting ||
      (state?.transientRetryWait && state.transientRetryWait.kind !== "silent"),
  );

async function watch(
  { chatId, heartbeat }: UnattendedTurn,
  isOver: () => boolean,
): Promise<"ended" | "stalled"> {
  // Counts ticks instead of comparing times. Otherwise the model would seem silent while the computer slept.
  let last = turnProgressFingerprint(lastReplyOf(chatId)).fingerprint;
  let quietMs = 0;
  let errorTicks = 0;
  for (let watchedMs = 0; errorTicks < ERROR_TICKS; watchedMs += TICK_MS) {
    if (watchedMs % HEARTBEAT_MS === 0) heartbeat();
    await sleep(TICK_MS);
    if (isOver()) return "ended";
    const state = chatStore.getState().getChatStateBySession(chatId);
    const { fingerprint, toolInFlight } = turnProgressFingerprint(lastReplyOf(chatId));
    quietMs = fingerprint === last && !isWaiting(state) ? quietMs + TICK_MS : 0;
    last = fingerprint;
    if (state?.isGenerating && !toolInFlight && quietMs >= STALL_MS) {
      logger.warn(
        LogCategory.ROUTINES,
        "Turn in session {} made no progress for {}ms while still generating; treating as stalled",
        chatId,
        quietMs,
      );
      return "stalled";
    }
    const hasFailed = !state || (!state.isGenerating && (state.hasError || state.lastErrorMessage));
    errorTicks = hasFailed ? errorTicks + 1 : 0;
  }
  logger.warn(
    LogCategory.ROUTINES,
    "Turn in session {} ended in an error state but its promise is still pending; treating the turn as finished",
    chatId,
  );
  return "ended";
}
