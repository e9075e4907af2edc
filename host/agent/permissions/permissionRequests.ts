import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type {
  PermissionInfo,
  PermissionMode,
  PermissionRequest,
  PermissionResponse,
} from "../../../contract";
import type { UnsentMessages } from "../../chats/unsentMessages";
import type { Settings } from "../../settings/openSettings";
import { createSaver } from "../../storage/createSaver";
import type { Project } from "../../storage/knownProjects";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Fields } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";
import type { ChatModes } from "./chatModes";
import { createQuestionClocks } from "./questionClocks";

/**
 * Why a model's reply was broken off while its question to the user was still open: Vantre's window was closed or
 * reloaded (`PAGE_GONE`), or the whole program ends (`HOST_QUITS`). In both cases, the user can still answer the
 * question later.
 */
export const PAGE_GONE = "The page that ran this turn is gone.";
export const HOST_QUITS = "Vantre quits.";
export const ABORTED_BY_USER = "Session aborted by user";

const DANGER_ANSWER_MS = 5 * 60_000;
/**
 * A subagent is an agent that a chat has started. Its question is sent again this often, for windows that were opened
 * or reloaded since.
 */
const ASK_AGAIN_MS = 5000;

interface NewRequest extends Omit<PermissionRequest, "requestId" | "isLive"> {
  /** the mode in force, which may change while the question is open */
  mode(): PermissionMode;
  onUserAsked(info: PermissionInfo): void;
  /** whether another answer or a new mode has allowed the call meanwhile */
  isAllowed(): Promise<boolean>;
  /** stores what the answer allows, before the next question is asked */
  keep(answer: GivenAnswer): Promise<void>;
}

export interface GivenAnswer extends PermissionResponse {
  autoAnswered?: boolean;
  nobodyWasThere?: true;
}

type Asked = Pick<NewRequest, "permissionInfo" | "toolCall" | "mode">;

/**
 * Puts questions to the user: whether a call may run, or what the model wants to know.
 *
 * Each chat has at most one open question. The question stays open when a window is reloaded or the program restarts,
 * unless a subagent asked it.
 */
export interface PermissionRequests {
  /** Returns null if the call has been allowed meanwhile. Rejects if the signal aborts before the answer. */
  ask(request: NewRequest, signal: AbortSignal): Promise<GivenAnswer | null>;
  /**
   * For a chat without a user, such as that of a routine (a task that runs at set times): denies and reports every
   * question until the returned function is called.
   */
  leaveAlone(chatId: string, onAsked: (asked: Asked) => void): () => void;
  isLeftAlone(chatId: string): boolean;
  /** the first answer counts, since several windows may show the question */
  answer(answer: GivenAnswer): void;
  cancelAutoAnswer(requestId: string): void;
  /** the chat's open question; it can be left from a turn (the work on one message) that has ended */
  pending(chatId: string): PermissionRequest | null;
  /** Like `pending`, for a window that opens the chat. The time to answer an old question starts now. */
  show(project: Project, chatId: string): Promise<PermissionRequest | null>;
  /** returns and removes a question that is left from an ended turn, so that it's answered only once */
  takeStored(chatId: string, requestId: string): PermissionRequest | null;
  clearStored(chatId: string): void;
  /** denies the chat's open question; those of its subagents end with the subagents */
  deny(chatId: string): void;
}

const STORED: Fields = { "*": { requestId: "string", chatId: "string", permissionInfo: { type: "string" } } };

interface Open {
  request: PermissionRequest;
  isAllowed(): Promise<boolean>;
  settle(answer: GivenAnswer | null): void;
  timer?: NodeJS.Timeout;
  repeat?: NodeJS.Timeout;
}

export async function openPermissionRequests(
  dataDir: string,
  windows: Windows,
  settings: Settings,
  modes: ChatModes,
  unsent: UnsentMessages,
  reportDamage: (what: string) => void,
): Promise<PermissionRequests> {
  const path = join(dataDir, "permission-requests.json");
  const stored = new Map(
    Object.entries((await readRecordFile(path, reportDamage, STORED)) as Record<string, PermissionRequest>),
  );
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(stored)), { mode: 0o600 });
  const store = () => void save().catch((error: Error) => reportDamage(error.message));
  const clocks = createQuestionClocks(windows, settings, modes, unsent, store);
  const open = new Map<string, Open>();
  /** maps a chat's id to a promise that resolves when the chat's next question can be asked */
  const queues = new Map<string, Promise<unknown>>();
  const leftAlone = new Map<string, (asked: Asked) => void>();

  const isStored = ({ chatId, requestId }: PermissionRequest) => stored.get(chatId)?.requestId === requestId;

  /**
   * Tidies up after a question was answered or its call has ended. With `staysOpen`, the user can still answer later.
   */
  function settled({ request, timer, repeat }: Open, staysOpen: boolean): void {
    clearTimeout(timer);
    clearInterval(repeat);
    open.delete(request.requestId);
    if (!staysOpen || !isStored(request)) return forget(request);
    clocks.stop(request.requestId);
    windows.broadcast("llm:permission-turn-gone", { requestId: request.requestId });
    startLateClock(request);
  }

  function forget(request: PermissionRequest): void {
    const { chatId, requestId } = request;
    clocks.stop(requestId);
    if (isStored(request)) {
      stored.delete(chatId);
      store();
    }
    windows.broadcast("llm:permission-auto-resolved", { requestId });
  }

  /**
   * Starts the time limit of a question whose turn has ended. If the user doesn't answer in time, the question is
   * answered automatically, and this begins a new turn.
   */
  function startLateClock(request: PermissionRequest): void {
    const { chatId, requestId, permissionInfo: info } = request;
    // No turn waits for the answer, so a dangerous command has no time limit.
    if (info.type === "bash") delete info.autoDenyDeadline;
    const mode = () => modes.of(chatId);
    clocks.start(request, mode, (userAnswers) =>
      windows.broadcast("llm:question-auto-answer-due", { requestId, userAnswers }),
    );
  }

  function startClock(entry: Open, mode: () => PermissionMode): void {
    const { requestId, permissionInfo: info } = entry.request;
    if (info.type === "bash" && info.dangerous) {
      info.autoDenyDeadline = Date.now() + DANGER_ANSWER_MS;
      const denialReason = "Nobody approved this dangerous command in time. Go on without it, or ask first.";
      entry.timer = setTimeout(
        () => requests.answer({ requestId, approved: false, denialReason }),
        DANGER_ANSWER_MS,
      ).unref();
    }
    clocks.start(entry.request, mode, (userAnswers) =>
      requests.answer({ requestId, approved: true, userAnswers, autoAnswered: true }),
    );
  }

  async function askNow(request: NewRequest, signal: AbortSignal): Promise<GivenAnswer | null> {
    if (await request.isAllowed()) return null;
    const answer = await raise(request, signal);
    if (!answer?.approved) return answer;
    await request.keep(answer);
    // The answer may settle other open questions too, since subagents often ask the same.
    if (answer.saveToChat)
      for (const [id, { isAllowed }] of open) if (await isAllowed()) open.get(id)?.settle(null);
    return answer;
  }

  function raise(
    { mode, onUserAsked, isAllowed, keep: _keep, ...asked }: NewRequest,
    signal: AbortSignal,
  ): Promise<GivenAnswer | null> {
    signal.throwIfAborted();
    return new Promise((resolve, reject) => {
      const request = { ...asked, requestId: randomUUID(), permissionInfo: { ...asked.permissionInfo } };
      const withdraw = () => {
        settled(entry, signal.reason === PAGE_GONE || signal.reason === HOST_QUITS);
        reject(signal.reason);
      };
      const entry: Open = {
        request,
        isAllowed,
        settle: (answer) => {
          signal.removeEventListener("abort", withdraw);
          settled(entry, false);
          resolve(answer);
        },
      };
      signal.addEventListener("abort", withdraw, { once: true });
      open.set(request.requestId, entry);
      startClock(entry, mode);
      const tell = () => windows.broadcast("llm:permission-request", request);
      // A subagent's question isn't stored, since the subagent ends with the host.
      if (request.subagentChatId) entry.repeat = setInterval(tell, ASK_AGAIN_MS).unref();
      else {
        stored.set(request.chatId, request);
        store();
      }
      tell();
      onUserAsked(request.permissionInfo);
    });
  }

  const requests: PermissionRequests = {
    leaveAlone: (chatId, onAsked) => {
      leftAlone.set(chatId, onAsked);
      return () => void leftAlone.delete(chatId);
    },
    isLeftAlone: (chatId) => leftAlone.has(chatId),
    ask: async (request, signal) => {
      const tellAsked = leftAlone.get(request.parentSessionId ?? request.chatId);
      if (tellAsked) {
        tellAsked(request);
        return { requestId: "", approved: false, nobodyWasThere: true };
      }
      const before = queues.get(request.chatId) ?? Promise.resolve();
      const answer = untilSettled(before, signal).then(() => askNow(request, signal));
      const after = Promise.all([before, answer.catch(() => {})]);
      queues.set(request.chatId, after);
      after.then(() => {
        if (queues.get(request.chatId) === after) queues.delete(request.chatId);
      });
      return answer;
    },
    answer: (answer) => open.get(answer.requestId)?.settle(answer),
    cancelAutoAnswer: clocks.cancel,
    pending: (chatId) => {
      for (const { request } of open.values())
        if (request.chatId === chatId) return { ...request, isLive: true };
      const left = stored.get(chatId);
      return left ? { ...left, isLive: false } : null;
    },
    show: async (project, chatId) => {
      if (stored.has(chatId)) await modes.know(project, chatId);
      const left = stored.get(chatId);
      if (left && !open.has(left.requestId)) startLateClock(left);
      return requests.pending(chatId);
    },
    takeStored: (chatId, requestId) => {
      const left = stored.get(chatId);
      if (left?.requestId !== requestId || open.has(requestId)) return null;
      forget(left);
      return left;
    },
    clearStored: (chatId) => {
      const left = stored.get(chatId);
      if (left && !open.has(left.requestId)) forget(left);
    },
    deny: (chatId) => {
      for (const { request, settle } of [...open.values()])
        if (request.chatId === chatId)
          settle({ requestId: request.requestId, approved: false, denialReason: ABORTED_BY_USER });
    },
  };
  return requests;
}

/** Waits until the earlier questions are settled. Rejects if the call ends before that. */
function untilSettled(before: Promise<unknown>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const give = () => reject(signal.reason);
    signal.addEventListener("abort", give, { once: true });
    before.then(() => {
      signal.removeEventListener("abort", give);
      resolve();
    });
  });
}
