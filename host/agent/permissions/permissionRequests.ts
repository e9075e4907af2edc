import { randomUUID } from "node:crypto";
import { join } from "node:path";
import {
  autoAnswerSelectionNote,
  autoAnswerTimeoutNote,
  type PermissionInfo,
  PermissionMode,
  type PermissionRequest,
  type PermissionResponse,
} from "../../../contract";
import type { Settings } from "../../settings/openSettings";
import { createSaver } from "../../storage/createSaver";
import { readRecordFile } from "../../storage/readRecordFile";
import type { Fields } from "../../storage/shapes";
import type { Windows } from "../../windows/windows";

/** The reason of a run's end when its page went away: the question stays, for the page that comes next. */
export const PAGE_GONE = "The page that ran this turn is gone.";
export const HOST_QUITS = "Vantre quits.";
export const ABORTED_BY_USER = "Session aborted by user";

const DANGER_ANSWER_MS = 5 * 60_000;
/** A window holds an agent's question only once it shows the agent, so the question is asked again. */
const ASK_AGAIN_MS = 5000;

interface NewRequest extends Omit<PermissionRequest, "requestId" | "isLive"> {
  /** the mode in force, which may change while the question is open */
  mode(): PermissionMode;
  /** called when the windows know of the request */
  onRaised(info: PermissionInfo): void;
}

export interface GivenAnswer extends PermissionResponse {
  autoAnswered?: boolean;
}

/** Questions to the user that calls wait for. A chat has one open at a time; the others wait their turn. */
export interface PermissionRequests {
  /** Rejects with the signal's reason when the call ends before the answer. */
  ask(request: NewRequest, signal: AbortSignal): Promise<GivenAnswer>;
  /** the first answer counts */
  answer(answer: GivenAnswer): void;
  cancelAutoAnswer(requestId: string): void;
  /** the chat's open question, or the one that a lost page left behind */
  pending(chatId: string): PermissionRequest | null;
  /** hands out a question that nobody waits for, once */
  takeStored(chatId: string, requestId: string): PermissionRequest | null;
  /** forgets a question that nobody waits for */
  clearStored(chatId: string): void;
  /** denies what a chat asks, and what its agents ask if they end with it */
  denyAll(chatId: string, agentsToo: boolean): void;
}

const STORED: Fields = { "*": { requestId: "string", chatId: "string", permissionInfo: { type: "string" } } };

interface Open {
  request: PermissionRequest;
  settle(answer: GivenAnswer): void;
  timer?: NodeJS.Timeout;
  repeat?: NodeJS.Timeout;
}

export async function openPermissionRequests(
  dataDir: string,
  windows: Windows,
  settings: Settings,
  reportDamage: (what: string) => void,
): Promise<PermissionRequests> {
  const path = join(dataDir, "permission-requests.json");
  const stored = new Map(
    Object.entries((await readRecordFile(path, reportDamage, STORED)) as Record<string, PermissionRequest>),
  );
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(stored)), { mode: 0o600 });
  const store = () => void save().catch((error: Error) => reportDamage(error.message));
  const open = new Map<string, Open>();
  const turns = new Map<string, Promise<unknown>>();

  function settled({ request, timer, repeat }: Open, keep: boolean): void {
    clearTimeout(timer);
    clearInterval(repeat);
    open.delete(request.requestId);
    if (!keep && stored.get(request.chatId)?.requestId === request.requestId) {
      stored.delete(request.chatId);
      store();
    }
    windows.broadcast("llm:permission-auto-resolved", { requestId: request.requestId });
  }

  /** Sets the clocks of those questions that answer themselves. */
  function startClock(entry: Open, mode: () => PermissionMode): void {
    const { requestId, permissionInfo: info } = entry.request;
    const answer = (given: Omit<GivenAnswer, "requestId" | "saveToChat">) =>
      requests.answer({ requestId, ...given });
    if (info.type === "bash" && info.dangerous) {
      info.autoDenyDeadline = Date.now() + DANGER_ANSWER_MS;
      const denialReason = "Nobody approved this dangerous command in time. Go on without it, or ask first.";
      entry.timer = setTimeout(() => answer({ approved: false, denialReason }), DANGER_ANSWER_MS);
    }
    const answersItself = () =>
      mode() === PermissionMode.EverythingYes && settings.preferences().autoAnswerQuestionsInTakeTheWheel;
    if (info.type === "question" && answersItself()) {
      const seconds = settings.preferences().autoAnswerQuestionsTimeoutSeconds;
      info.autoAnswerDeadline = Date.now() + seconds * 1000;
      entry.timer = setTimeout(() => {
        if (!answersItself()) return;
        const userAnswers = (info.questions ?? []).map(({ question, options }) => ({
          question,
          answer: options?.length
            ? autoAnswerSelectionNote(options[0].label, seconds)
            : autoAnswerTimeoutNote(seconds),
        }));
        answer({ approved: true, userAnswers, autoAnswered: true });
      }, seconds * 1000);
    }
    entry.timer?.unref();
  }

  function raise({ mode, onRaised, ...asked }: NewRequest, signal: AbortSignal): Promise<GivenAnswer> {
    signal.throwIfAborted();
    return new Promise((resolve, reject) => {
      const request = { ...asked, requestId: randomUUID(), permissionInfo: { ...asked.permissionInfo } };
      const withdraw = () => {
        settled(entry, signal.reason === PAGE_GONE);
        reject(signal.reason);
      };
      const entry: Open = {
        request,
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
      if (request.subagentChatId) entry.repeat = setInterval(tell, ASK_AGAIN_MS).unref();
      else {
        stored.set(request.chatId, request);
        store();
      }
      tell();
      onRaised(request.permissionInfo);
    });
  }

  const requests: PermissionRequests = {
    ask: (request, signal) => {
      const before = turns.get(request.chatId) ?? Promise.resolve();
      const answer = untilTurn(before, signal).then(() => raise(request, signal));
      const after = Promise.all([before, answer.catch(() => {})]);
      turns.set(request.chatId, after);
      after.then(() => {
        if (turns.get(request.chatId) === after) turns.delete(request.chatId);
      });
      return answer;
    },
    answer: (answer) => open.get(answer.requestId)?.settle(answer),
    cancelAutoAnswer: (requestId) => {
      const entry = open.get(requestId);
      if (entry?.request.permissionInfo.type !== "question") return;
      clearTimeout(entry.timer);
      delete entry.request.permissionInfo.autoAnswerDeadline;
      windows.broadcast("llm:question-auto-answer-cancelled", { requestId });
    },
    pending: (chatId) => {
      for (const { request } of open.values())
        if (request.chatId === chatId) return { ...request, isLive: true };
      const left = stored.get(chatId);
      return left ? { ...left, isLive: false } : null;
    },
    takeStored: (chatId, requestId) => {
      const left = stored.get(chatId);
      if (left?.requestId !== requestId || open.has(requestId)) return null;
      stored.delete(chatId);
      store();
      return left;
    },
    clearStored: (chatId) => {
      const left = stored.get(chatId);
      if (!left || open.has(left.requestId)) return;
      stored.delete(chatId);
      store();
    },
    denyAll: (chatId, agentsToo) => {
      for (const { request, settle } of [...open.values()])
        if (request.chatId === chatId || (agentsToo && request.parentSessionId === chatId))
          settle({ requestId: request.requestId, approved: false, denialReason: ABORTED_BY_USER });
    },
  };
  return requests;
}

/** Waits for the questions before; a call that ends meanwhile waits no longer. */
function untilTurn(before: Promise<unknown>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const give = () => reject(signal.reason);
    signal.addEventListener("abort", give, { once: true });
    before.then(() => {
      signal.removeEventListener("abort", give);
      resolve();
    });
  });
}
