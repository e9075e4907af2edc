import { rm } from "node:fs/promises";
import type { TurnReservation } from "../../contract";
import type { Caller, MessageHandlers, RequestHandlers } from "../channels";
import { type HistoryState, toAnswer } from "../chats/history/historyState";
import { historyUpdate } from "../chats/historyChannels";
import type { OpenChats } from "../chats/openChats";
import type { KnownProjects, Project } from "../storage/knownProjects";
import type { Windows } from "../windows/windows";
import { followChats } from "./followChats";
import type { OpenTurns } from "./openTurns";

interface TurnServices {
  chats: OpenChats;
  known: KnownProjects;
  turns: OpenTurns;
  windows: Windows;
}

export function turnsChannels({ chats, known, turns, windows }: TurnServices) {
  const { unsent } = chats;
  windows.onPageInterrupted((page) => turns.withdrawWaiting(page));
  windows.onPageGone((page) => turns.pageGone(page));
  followChats(chats, turns.watchers, windows);
  // When a chat is removed, everything that still runs for it is stopped, since the user can't stop it any more.
  chats.onChange(({ chatId, isRemoved, isMoved, isUnsent }) => {
    if (!isRemoved) return;
    // Unsent messages stay if the chat was moved, or if it's empty and its tab can be reopened.
    if (!isMoved && !isUnsent) unsent.forget(chatId).catch(() => {});
    turns.withdrawAll(chatId);
    turns.stop(chatId, { keepBackgroundTasks: false }).catch(() => {});
  });
  turns.onTurn({
    admitted: () => {},
    ended: ({ project, chatId }) => void chats.clearRemains(project, chatId).catch(() => {}),
  });

  /**
   * A turn is the work on one message of a chat. This is called when a window of Vantre asks for the chat's next turn.
   * It waits until this turn may begin, then calls `answer` with the chat's history.
   */
  async function admit<Answer>(
    caller: Caller,
    reservation: TurnReservation,
    answer: (history: HistoryState, project: Project) => Promise<Answer>,
  ): Promise<Answer> {
    const { chatId, token, cwd } = reservation;
    const project = known.at(cwd);
    await turns.reserve(project, reservation, caller);
    try {
      (await chats.of(project)).expect(chatId);
      return await answer(await chats.state(project, chatId), project);
    } catch (error) {
      turns.release(chatId, token);
      throw error;
    }
  }

  async function findInChat(project: Project, chatId: string, ids: string[]): Promise<string[]> {
    try {
      const { messages } = await chats.state(project, chatId);
      const said = messages.filter(({ isUser }) => isUser);
      return ids.filter((id) => said.some(({ line }) => asBuffer(line).includes(JSON.stringify(id))));
    } catch {
      // No such chat is stored, for example because it was deleted.
      return [];
    }
  }

  const requests = {
    "chat:prepare-turn": (caller, reservation) => admit(caller, reservation, toAnswer),
    "history:prepare-turn": (caller, reservation, revision) =>
      admit(caller, reservation, (history, project) =>
        historyUpdate(chats, project, reservation.chatId, history, revision),
      ),
    "chat:release-turn": async (_caller, chatId, token, finalWriteFailed) => {
      const turn = turns.running(chatId);
      turns.release(chatId, token);
      if (turn?.token !== token) return;
      await chats.flush(turn.project, chatId);
      if (!finalWriteFailed && !turns.running(chatId))
        await rm(chats.folder(turn.project, chatId).calls, { force: true });
    },
    "unsent:write": (page, chatId, message) => unsent.write(chatId, message, page),
    "unsent:send": async (page, chatId, message) =>
      windows.broadcast("unsent:sent", { chatId, ids: await unsent.send(chatId, message, page) }),
    "unsent:find-drafts": (page, project, chatId, copies) =>
      unsent.findDrafts(chatId, copies, page, (ids) => findInChat(known.at(project), chatId, ids)),
    "unsent:take-back": async (page, chatId, id) =>
      turns.takeBack(chatId, id) ? unsent.takeBack(chatId, id, page) : null,
    "unsent:has-draft": (_caller, chatId) => unsent.hasDraft(chatId),
    "chat:is-generating": (_caller, chatId) => turns.running(chatId) !== null,
    "remote-session:cancel-queued": async (_caller, chatId, queueId) => {
      if (!turns.takeBack(chatId, queueId)) return false;
      await unsent.drop(chatId, [queueId]);
      return true;
    },
    // The user wants a waiting message to be answered now. It becomes the chat's next turn, and the running turn is
    // stopped, even if another window runs it.
    "remote-session:send-queued-now": async (by, chatId, queueId, rest) => {
      const isRunning = turns.running(chatId) !== null;
      if (!turns.moveToHead(chatId, queueId, rest)) return false;
      if (isRunning) await turns.stop(chatId, { keepBackgroundTasks: true, by });
      return true;
    },
    "remote-session:move-queued-next": (_caller, chatId, queueId, turnToken) =>
      turns.running(chatId)?.token === turnToken && turns.moveToHead(chatId, queueId),
    "remote-session:hold-queued": (_caller, chatId) => turns.hold(chatId),
    "workflow:cancelled": (by, chatId, options) =>
      turns.stop(chatId, { keepBackgroundTasks: options?.keepBackgroundTasks === true, by }),
  } satisfies Partial<RequestHandlers>;
  const messages = {
    "remote-session:watch": (caller, chatId) => turns.watch(caller, chatId),
    "remote-session:unwatch": (caller, chatId) => turns.watchers.remove(caller, chatId),
    "remote-session:permission-response": (_caller, answer) => turns.respond(answer),
  } satisfies Partial<MessageHandlers>;
  return { requests, messages };
}

const asBuffer = ({ buffer, byteOffset, length }: Uint8Array) => Buffer.from(buffer, byteOffset, length);
