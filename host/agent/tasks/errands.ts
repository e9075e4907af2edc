import { WENT_ON_ALONE } from "../../../contract";
import type { Turns } from "../../turns/turns";
import { type Actor, ownerChat } from "../actor";
import { ToolError } from "../tools/tool";

/** The most work that one message of the user may lead to, besides the answers in the chat where the user wrote it. */
const MOST = { chats: 10, agents: 50, requests: 1000 };

/**
 * Everything that one message of the user has led to: the answer in its chat, and the work of all agents and chats that
 * models have started for it.
 */
interface Errand {
  /** the chat in which the user wrote the message */
  chatId: string;
  chats: Set<string>;
  counts: typeof MOST;
  isStopped: boolean;
}

/**
 * Limits what one message of the user can lead to. To answer it, the model can start agents and further chats. These
 * cost money, and the chats can start more of both.
 */
export interface Errands {
  /** whether a model wrote the message that the chat works on */
  isFromModel(chatId: string): boolean;
  /**
   * Counts a chat or agent that is about to start, and throws if there have been too many.
   *
   * Call this in the tool's `prepare`, not in `run`. If all calls of a model fail in `prepare`, the model is stopped
   * after a while. A call that fails in `run` counts as progress, so the model could go on for ever.
   */
  count(chatId: string, what: "chats" | "agents"): void;
  /** Makes `startedChat` a part of the errand of the chat that started it. */
  join(chatId: string, startedChat: string): void;
  /** Counts a model request of an agent, or of a chat that a model has started. Throws if there have been too many. */
  countRequest(actor: Actor): void;
}

export function createErrands(turns: Pick<Turns, "running" | "onStop" | "stop">): Errands {
  /**
   * The errand that each chat works on. A turn is the work on one message of a chat. `turn` is the token of the first
   * turn that the chat had for the errand. It's undefined if a model has started the chat and this turn hasn't begun
   * yet.
   */
  const current = new Map<string, { errand: Errand; turn?: string }>();

  function errandOf(chatId: string): Errand {
    const known = current.get(chatId);
    const turn = turns.running(chatId);
    // A new message of the user begins a new errand. After the user has stopped an errand, the next turn in its first
    // chat also begins a new one, even without a message.
    const goesOn = known?.errand.isStopped && known.errand.chatId === chatId;
    const isNew = turn && turn.token !== known?.turn && (turn.userPrompt !== undefined || goesOn);
    // A chat that a model has started also begins with a message, but the model wrote it. So this first turn belongs to
    // the model's errand.
    if (known && isNew && known.turn === undefined) known.turn = turn.token;
    else if (!known || isNew) {
      const counts = { chats: 0, agents: 0, requests: 0 };
      const errand = { chatId, chats: new Set([chatId]), counts, isStopped: false };
      current.set(chatId, { errand, turn: turn?.token ?? "" });
      return errand;
    }
    return known.errand;
  }

  turns.onStop(async (chatId, { keepBackgroundTasks }) => {
    const errand = current.get(chatId)?.errand;
    if (!errand || errand.isStopped || keepBackgroundTasks) return;
    errand.isStopped = true;
    const others = [...errand.chats].filter(
      (other) => other !== chatId && current.get(other)?.errand === errand,
    );
    await Promise.all(others.map((other) => turns.stop(other, { keepBackgroundTasks })));
  });

  return {
    isFromModel: (chatId) => errandOf(chatId).chatId !== chatId,
    count(chatId, what) {
      const { counts } = errandOf(chatId);
      if (counts[what] >= MOST[what])
        throw new ToolError(
          `One message of the user may start at most ${MOST[what]} ${what}. Go on without more, or ask the user.`,
        );
      counts[what]++;
    },
    join(chatId, startedChat) {
      const errand = errandOf(chatId);
      errand.chats.add(startedChat);
      current.set(startedChat, { errand });
    },
    countRequest(actor) {
      const errand = errandOf(ownerChat(actor));
      if (!actor.agent && errand.chatId === actor.chatId) return;
      // Agents are stopped themselves, and those of earlier replies go on.
      const isStopped = errand.isStopped && !actor.agent;
      if (isStopped || errand.counts.requests >= MOST.requests) throw new Error(WENT_ON_ALONE);
      errand.counts.requests++;
    },
  };
}
