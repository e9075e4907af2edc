import { mkdir } from "node:fs/promises";
import { dirname } from "node:path";
import { lastReplyOf } from "../../contract";
import { createSaver } from "../storage/createSaver";
import { readRecordFile } from "../storage/readRecordFile";

/**
 * In a review, the user accepts or rejects the changes that a chat has made to files. Each chat has two reviews: one
 * for the whole chat, and one for its last reply, which begins anew with each message of the user. A change is recorded
 * in both.
 *
 * Agents that work on the same task of a plan (`taskGraph/`) share a single review instead. This stores which chats
 * share one.
 */
export interface WhichReview {
  /**
   * The review of the chat and the review of its last reply, in this order. If the chat shares a review, returns only
   * that one.
   */
  allOf(chatId: string): Promise<string[]>;
  /** the review for `id`, which names a chat or a chat's last reply */
  of(id: string): Promise<string>;
  /** The ids by which Vantre's windows know this review. */
  namesOf(review: string): string[];
  /** From now on, both chats have the same review. */
  share(chatId: string, firstChatId: string): Promise<void>;
  /** Whether the review is that of a plan's task. */
  isShared(review: string): boolean;
  /** Removes the chat from its reviews, and returns those that no other chat shares. */
  leave(chatId: string): Promise<string[]>;
}

/** Returns the chat's id for the id of any of its reviews. */
export const chatOf = (review: string): string => review.replace(/\.reply$/, "");

export function openWhichReview(path: string, reportDamage: (what: string) => void): WhichReview {
  let shared = new Map<string, string>();
  const save = createSaver(path, () => JSON.stringify(Object.fromEntries(shared)));
  let reading: Promise<void> | undefined;
  const read = () => {
    reading ??= readRecordFile(path, reportDamage).then((stored) => {
      shared = new Map(Object.entries(stored) as [string, string][]);
    });
    return reading;
  };
  const allOf = async (chatId: string) => {
    await read();
    const review = shared.get(chatId);
    return review ? [review] : [chatId, lastReplyOf(chatId)];
  };
  const isShared = (review: string) => [...shared.values()].includes(review);
  return {
    allOf,
    of: async (id) => {
      await read();
      return shared.get(chatOf(id)) ?? id;
    },
    namesOf: (review) => {
      const chats = [...shared].flatMap(([chatId, of]) => (of === review ? [chatId] : []));
      return chats.length ? chats.flatMap((chatId) => [chatId, lastReplyOf(chatId)]) : [review];
    },
    share: async (chatId, firstChatId) => {
      await read();
      if (shared.get(chatId) === firstChatId) return;
      shared.set(firstChatId, firstChatId).set(chatId, firstChatId);
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      await save();
    },
    isShared,
    leave: async (chatId) => {
      const reviews = await allOf(chatId);
      if (shared.delete(chatId)) await save();
      return reviews.filter((review) => !isShared(review));
    },
  };
}
