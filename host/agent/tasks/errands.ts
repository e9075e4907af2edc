import { WENT_ON_ALONE } from "../../../contract";
import type { Turns } from "../../turns/turns";
import { type Actor, ownerChat } from "../actor";
import { ToolError } from "../tools/tool";

/** What one message of the user may lead to, beside the answers in its own chat. */
const MOST = { chats: 10, agents: 50, requests: 1000 };

/** All that one message of the user has set off. */
interface Errand {
  /** where the user wrote */
  chatId: string;
  /** the chats that work on it */
  chats: Set<string>;
  counts: typeof MOST;
  isStopped: boolean;
}

/** A model can start chats and agents, which cost money and can start others: so they are counted together. */
export interface Errands {
  /** whether a model wrote what the chat works on */
  isFromModel(chatId: string): boolean;
  /**
   * Fails when there have been too many. It's for a `prepare`: a call that only fails when it runs counts as work, and
   * a model that repeats it would never be stopped.
   */
  count(chatId: string, what: "chats" | "agents"): void;
  /** A chat was given its first message by a model. */
  join(chatId: string, startedChat: string): void;
  /** Fails the run of an agent or of a chat that a model has started, when there have been too many requests. */
  countRequest(actor: Actor): void;
}

export function createErrands(turns: Pick<Turns, "running" | "onStop" | "stop">): Errands {
  /** by chat; `turn` is that of the message, once it has one */
  const current = new Map<string, { errand: Errand; turn?: string }>();

  function of(chatId: string): Errand {
    const known = current.get(chatId);
    const turn = turns.running(chatId);
    // A turn that follows a stop begins a new errand, even when the user only pressed "Continue".
    const goesOn = known?.errand.isStopped && known.errand.chatId === chatId;
    const isNew = turn && turn.token !== known?.turn && (turn.userPrompt !== undefined || goesOn);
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
    isFromModel: (chatId) => of(chatId).chatId !== chatId,
    count(chatId, what) {
      const { counts } = of(chatId);
      if (counts[what] >= MOST[what])
        throw new ToolError(
          `One message of the user may start at most ${MOST[what]} ${what}. Go on without more, or ask the user.`,
        );
      counts[what]++;
    },
    join(chatId, startedChat) {
      const errand = of(chatId);
      errand.chats.add(startedChat);
      current.set(startedChat, { errand });
    },
    countRequest(actor) {
      const errand = of(ownerChat(actor));
      if (!actor.agent && errand.chatId === actor.chatId) return;
      if (errand.isStopped || errand.counts.requests >= MOST.requests) throw new Error(WENT_ON_ALONE);
      errand.counts.requests++;
    },
  };
}
