import type { TurnReservation } from "../../contract";
import type { Caller, MessageHandlers, RequestHandlers } from "../channels";
import { EMPTY_HISTORY, type HistoryState, toAnswer } from "../chats/history/historyState";
import { historyUpdate } from "../chats/historyChannels";
import type { OpenChats } from "../chats/openChats";
import type { Windows } from "../windows/windows";
import { followChats } from "./followChats";
import type { OpenTurns } from "./openTurns";

interface TurnServices {
  chats: OpenChats;
  turns: OpenTurns;
  windows: Windows;
}

export function turnsChannels({ chats, turns, windows }: TurnServices) {
  windows.onPageInterrupted((page) => turns.withdrawWaiting(page));
  windows.onPageGone((page) => turns.pageGone(page));
  followChats(chats, turns.watchers, windows);
  // Its agent and its commands would work on, where nobody can see or stop them.
  chats.onChange(({ chatId, isRemoved }) => {
    if (!isRemoved) return;
    turns.withdrawAll(chatId);
    turns.stop(chatId, { keepBackgroundTasks: false }).catch(() => {});
  });
  turns.onTurn({
    admitted: () => {},
    ended: ({ project, chatId }) => void chats.clearRemains(project, chatId).catch(() => {}),
  });

  /** Waits for the turn, and then answers what the chat holds at that moment. */
  async function admit<Answer>(
    caller: Caller,
    reservation: TurnReservation,
    answer: (history: HistoryState) => Promise<Answer>,
  ): Promise<Answer> {
    const { chatId, token, cwd } = reservation;
    await turns.reserve(reservation, caller);
    try {
      (await chats.of(cwd, chatId)).expect(chatId);
      return await answer(await chats.state(cwd, chatId));
    } catch (error) {
      turns.release(chatId, token);
      throw error;
    }
  }

  const requests = {
    "chat:prepare-turn": (caller, reservation) => admit(caller, reservation, toAnswer),
    "history:prepare-turn": (caller, reservation, known) =>
      admit(caller, reservation, (history) =>
        historyUpdate(chats, reservation.cwd, reservation.chatId, history, known),
      ),
    "chat:release-turn": async (_caller, chatId, token) => {
      const turn = turns.running(chatId);
      turns.release(chatId, token);
      if (turn?.token === token) await chats.flush(turn.project, chatId);
    },
    "chat:keep-sent": async (page, project, chatId, id, draft) => {
      (await chats.of(project, chatId)).refuseDeleted(chatId);
      await chats.sent.keep(project, chatId, id, draft, page);
    },
    "chat:drop-sent": async (_caller, project, chatId, id) =>
      (await chats.sent.drop(project, chatId, [id])).at(0) ?? null,
    "chat:take-sent": async (page, project, chatId, { ids, text }) => {
      const left = await chats.sent.take(project, chatId, page, (pageId) => windows.has(pageId));
      if (left.length + ids.length === 0) return { isSent: false, drafts: [] };
      // The host or the browser may have ended just when a message had come into the chat.
      const { messages } = await chats.state(project, chatId).catch(() => EMPTY_HISTORY);
      const said = messages.filter(({ isUser }) => isUser);
      const find = (id: string) => said.find(({ line }) => asBuffer(line).includes(JSON.stringify(id)));
      const inJson = JSON.stringify(text);
      const isCopy = async (id: string, at: number) => {
        // The draft is an earlier stage of its own message. Of one that is part of it, it has more than that.
        const isOwn = at === 0;
        const message = find(id);
        if (message) return asBuffer(message.line).includes(isOwn ? inJson.slice(1, -1) : inJson);
        const isLeft = left.some((one) => one.id === id);
        const kept = isLeft ? undefined : await chats.sent.find(project, chatId, id);
        if (kept) return isOwn ? kept.text.includes(text) : kept.text === text;
        return isOwn && turns.has(chatId, id);
      };
      const copies = await Promise.all(ids.map(isCopy));
      const [arrived, lost] = [left.filter(({ id }) => find(id)), left.filter(({ id }) => !find(id))];
      await chats.sent.drop(
        project,
        chatId,
        arrived.map(({ id }) => id),
      );
      return { isSent: copies.includes(true), drafts: lost.map(({ id, draft }) => ({ id, draft })) };
    },
    "chat:is-generating": (_caller, chatId) => turns.running(chatId) !== null,
    "chat:count-generating": () => turns.runningCount,
    "remote-session:cancel-queued": (_caller, chatId, queueId) => turns.withdraw(chatId, queueId),
    // Only the window that runs the turn can send into it; any other has the message take the turn's place.
    "remote-session:send-queued-now": async (by, chatId, queueId) => {
      if (!turns.moveToHead(chatId, queueId)) return false;
      await turns.stop(chatId, { keepBackgroundTasks: true, by });
      return true;
    },
    "remote-session:move-queued-next": (_caller, chatId, queueId, turnToken) =>
      turns.running(chatId)?.token === turnToken && turns.moveToHead(chatId, queueId),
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
