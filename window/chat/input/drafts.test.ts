// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { setProjectStorageItem } from "../../core";
import {
  type Draft,
  draftIdsOf,
  holdDraft,
  readDraft,
  recallDrafts,
  removeDraft,
  writeDraft,
} from "./drafts";

const PROJECT = "/work/held";
const draft = (text: string, ids?: string[]): Draft => ({
  text,
  ids,
  editorStateJSON: null,
  fileMentionContexts: [],
  mcpResourceMentions: [],
  terminalCaptures: [],
  attachments: [],
});
const stored = (chat: string) => readDraft(PROJECT, chat).text;

/** as when its composer sends: the answer is the host's */
function send(chat: string, text: string) {
  let answer = { resolve() {}, reject() {} };
  const kept = new Promise<void>((resolve, reject) => {
    answer = { resolve, reject };
  });
  holdDraft(PROJECT, chat, draft(text, draftIdsOf(chat)), kept);
  removeDraft(PROJECT, chat);
  const settle = async (how: "resolve" | "reject") => {
    answer[how]();
    await kept.catch(() => {});
    await Promise.resolve();
  };
  return settle;
}

beforeEach(() => localStorage.clear());

it("has all that was sent, and what was written since, until the host has each of them", async () => {
  const [first, second] = [send("a", "one"), send("a", "two")];
  expect(stored("a")).toBe("one\ntwo");
  writeDraft(PROJECT, "a", draft("three"));
  expect(stored("a")).toBe("one\ntwo\nthree");
  await first("resolve");
  expect(stored("a")).toBe("two\nthree");
  await second("resolve");
  expect(stored("a")).toBe("three");
  removeDraft(PROJECT, "a");
  expect(stored("a")).toBeUndefined();
});

it("has a message once that came back before the host's refusal was known", async () => {
  const ids = draftIdsOf("b");
  const settle = send("b", "one");
  writeDraft(PROJECT, "b", draft("one\nmore", ids));
  await settle("reject");
  expect(stored("b")).toBe("one\nmore");
});

it("leaves the draft of another window alone, and never takes its ids", async () => {
  writeDraft(PROJECT, "c", draft("mine"));
  const others = { ...draft("theirs"), ids: ["x"] };
  setProjectStorageItem(PROJECT, "draft:c", others);
  const settle = send("c", "mine");
  setProjectStorageItem(PROJECT, "draft:c", others);
  await settle("resolve");
  expect(stored("c")).toBe("theirs");
  removeDraft(PROJECT, "c");
  expect(stored("c")).toBe("theirs");
  expect(draftIdsOf("c")).not.toContain("x");
});

it("has ids of its own in a chat in which another window began to write first", async () => {
  await recallDrafts(PROJECT, "d");
  setProjectStorageItem(PROJECT, "draft:d", { ...draft("theirs"), ids: ["x"] });
  writeDraft(PROJECT, "d", draft("mine"));
  expect(draftIdsOf("d")).not.toContain("x");
});
