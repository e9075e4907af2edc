import { randomUUID } from "node:crypto";
import type { VoiceEvents } from "../../../contract";
import type { Caller } from "../../channels";
import type { Windows } from "../../windows/windows";
import type { Conversation } from "./Conversation";

type Payload<C extends keyof VoiceEvents> = Omit<
  NonNullable<Parameters<VoiceEvents[C]>[0]>,
  "conversationId"
>;
export type Send = <C extends keyof VoiceEvents>(channel: C, payload: Payload<C>) => void;

/**
 * Returns the text, or throws if it's empty. If a conversation's history contained an empty message, model providers
 * would refuse all later requests.
 */
export function wordsIn(text: unknown): string {
  if (typeof text !== "string" || !text.trim()) throw new Error("The text is missing.");
  return text;
}

/**
 * Manages the spoken conversations between the user and a model. Each page (one loaded window of Vantre) can have one
 * conversation. It ends when the page is closed.
 */
export function createPageConversations<Talk extends { conversation: Conversation }>(windows: Windows) {
  const open = new Map<string, { id: string; talk: Talk }>();
  function end({ pageId }: Caller): void {
    open.get(pageId)?.talk.conversation.end();
    open.delete(pageId);
  }
  windows.onPageGone(end);

  function find({ pageId }: Caller, conversationId: string): Talk | undefined {
    const entry = open.get(pageId);
    return entry?.id === conversationId ? entry.talk : undefined;
  }

  /** Returns a handler for a kind of request from a page. The handler calls `act` with the page's conversation. */
  const on =
    <Input = unknown>(act: (talk: Talk, input: Input, page: Caller) => unknown) =>
    async (page: Caller, input: Input & { conversationId: string }) => {
      const talk = find(page, input.conversationId);
      if (!talk) return { ok: false, code: "unknown-conversation", error: "This conversation has ended." };
      await act(talk, input, page);
      return { ok: true };
    };

  return {
    find,
    on,
    of: ({ pageId }: Caller) => open.get(pageId)?.talk,
    all: () => [...open.values()].map(({ talk }) => talk),
    start(page: Caller, make: (send: Send) => Talk): { conversationId: string; talk: Talk } {
      end(page);
      const conversationId = randomUUID();
      const talk = make((channel, payload) => {
        if (find(page, conversationId))
          windows.answer(page, { kind: "event", channel, args: [{ conversationId, ...payload }] });
      });
      if (windows.has(page.pageId)) open.set(page.pageId, { id: conversationId, talk });
      return { conversationId, talk };
    },
    shared: {
      appendAudio: on<{ audio: string }>(({ conversation }, { audio }) => conversation.appendAudio(audio)),
      submitText: on<{ text: string }>(({ conversation }, { text }) =>
        conversation.submitText(wordsIn(text)),
      ),
      commit: on(({ conversation }) => conversation.commit()),
      speculate: on(({ conversation }) => conversation.speculate()),
      cancelSpeculation: on(({ conversation }) => conversation.cancelSpeculation()),
      cancel: on(({ conversation }) => conversation.cancel()),
      wakeUp: on(({ conversation }) => conversation.wakeUp()),
      end: on((_talk, _input, page) => end(page)),
    },
  };
}
