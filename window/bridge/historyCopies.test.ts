/*
 * Checks that `withHistoryCopies` transfers only changes while its callers still get whole
 * histories. A fake transport plays the host: `host` holds its current history, `changes` the
 * steps that led there, and two handlers answer reads and commits from them. The tests compare
 * results with `host`, and look into `fake.sent` to see what was really transferred.
 */
import { beforeEach, expect, it } from "vitest";
import type { ChatMessage, ConversationSnapshot, HistoryUpdate } from "../../contract";
import { toExactJson } from "../../contract/exactJson";
import { applyChange, type ValueChange } from "../../contract/valueChange";
import { createFakeTransport, type FakeTransport } from "./fakeTransport";
import { withHistoryCopies } from "./historyCopies";
import type { Transport } from "./transport";

/**
 * Has a Date, so the comparisons with `host` also cover how dates come through the JSON lines.
 */
const message = (id: string, text: string) =>
  ({
    id,
    timestamp: new Date(5),
    messageData: { responseContent: [{ type: "raw_text", content: text }] },
  }) as unknown as ChatMessage;

let host: ConversationSnapshot;
let changes: ValueChange[];
let fake: FakeTransport;
let bridge: Transport;
const read = () => bridge.invoke("chat:get-conversation-history", "/p", "c") as Promise<ConversationSnapshot>;
const commit = ({ messages, activeBranchPath, revision }: ConversationSnapshot) =>
  bridge.invoke("chat:commit-conversation-history", "/p", "c", messages, activeBranchPath, revision);

beforeEach(() => {
  host = {
    messages: [message("a", "Hello"), message("b", "x".repeat(1000))],
    activeBranchPath: ["a", "b"],
    revision: 1,
  };
  changes = [];
  fake = createFakeTransport();
  bridge = withHistoryCopies(fake);
  fake.answer("history:read", (_project: string, _chat: string, known?: number): HistoryUpdate => {
    const lines = new TextEncoder().encode(host.messages.map((one) => `${toExactJson(one)}\n`).join(""));
    if (known === undefined) return { ...host, lines };
    // Revisions start at 1 and `changes[0]` leads from 1 to 2. A window that knows revision 2 thus
    // gets `slice(1)`, which is empty if there was one change.
    return { revision: host.revision, changes: changes.slice(known - 1) };
  });
  fake.answer("history:commit", (_project: string, _chat: string, change: ValueChange, revision: number) => {
    // A failure here rejects the request, so the commit in the test fails too.
    expect(revision).toBe(host.revision);
    changes.push(change);
    const { activeBranchPath, messages } = host;
    const next = applyChange({ activeBranchPath, messages }, change) as ConversationSnapshot;
    host = { ...next, revision: revision + 1 };
    return host.revision;
  });
});

it("fetches a history once, and then only what changed", async () => {
  expect(await read()).toEqual(host);
  // Changes the history behind the window's back, so `host` and `changes` must be updated
  // together.
  host = { ...host, messages: [host.messages[0], message("b", "other")], revision: 2 };
  changes.push({ fields: { messages: { items: [[1, { set: host.messages[1] }]] } } });
  expect(await read()).toEqual(host);
  expect(await read()).toEqual(host);
  // The fourth entry of a sent message is the known revision: none at first, then 1, then 2 after
  // the change was fetched.
  expect(fake.sent.map(([, , , known]) => known)).toEqual([undefined, 1, 2]);
});

it("sends only the change of a commit, and answers with the same messages where nothing changed", async () => {
  const mine = await read();
  const edited = message("a", "Hello you");
  const answer = (await commit({ ...mine, messages: [edited, mine.messages[1]] })) as ConversationSnapshot;
  expect(answer).toEqual(host);
  expect(JSON.stringify(fake.sent.at(-1))).toContain('{"append":" you"}');
  // The unchanged message alone has 1000 characters, so it can't be among what was sent.
  expect(JSON.stringify(fake.sent.at(-1)).length).toBeLessThan(300);

  expect(answer.messages[1]).toBe(mine.messages[1]);
  // Modifies the caller's message after the commit, which must not reach the window's copy.
  Object.assign(edited.messageData, { responseContent: [] });
  expect(await read()).toEqual(host);
});

it("sends everything when the commit was made from a history that it doesn't have", async () => {
  // Nothing was read in this test, so there is no copy to compare with, and the request keeps its
  // own channel.
  fake.answer("chat:commit-conversation-history", () => "whole");
  expect(await commit({ ...host, revision: 7 })).toBe("whole");
});
