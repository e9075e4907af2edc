/*
 * Checks, over two socket clients, how the host orders the turns of one chat and guards its stored
 * history. A turn is reserved under a token, admitted when its time comes, may append messages
 * under that token, and is released. The history changes by committing a whole snapshot with the
 * revision it was made from, so the helpers hand snapshots on from one call to the next. What
 * other windows would see is read from the events that the second client has received.
 */
import { randomUUID } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ChatMessage, ConversationSnapshot } from "../contract";
import { connectClient, type SocketClient } from "./support/socketClient";
import { openTestbed, type Testbed } from "./support/testbed";

let testbed: Testbed;
let project: Testbed["project"];
let first: SocketClient;
let second: SocketClient;
beforeEach(async () => {
  testbed = await openTestbed();
  ({ project, client: first } = testbed);
  second = await connectClient(testbed.vantre.address);
});
afterEach(() => testbed.close());

const chatId = "chat-of-tests";
const userMessage = (text: string, parent: string | null = null): ChatMessage => ({
  id: randomUUID(),
  format_ver: "v2",
  parent_id: parent,
  children_id: [],
  isUser: true,
  timestamp: new Date(),
  messageData: { variants: { original: { text, createdAt: new Date() } }, images: [] },
});
/**
 * Takes a fresh id and the links from a user message, then overrides what makes it an answer: one
 * that still streams and has no content until `withText` puts some in.
 */
const reply = (parent: string): ChatMessage => ({
  ...userMessage("", parent),
  isUser: false,
  messageData: { processingTime: 0, responseContent: [], isStreaming: true },
});
/** Resolves when the host has the reservation, whether it's admitted yet or not. */
async function reserve(client: SocketClient, prompt: string) {
  const token = randomUUID();
  const admitted = client.request("chat:prepare-turn", { chatId, token, prompt, cwd: project.path });
  // Marks a rejection as handled, since a test may await `admitted` much later or not at all. The
  // promise that is returned still rejects for whoever awaits it.
  admitted.catch(() => {});
  await client.request("chat:is-generating", chatId);
  // Wrapped in an object, because an async function that returned the promise itself would resolve
  // only on admission, and a waiting turn would block the test.
  return { token, admitted };
}
const append = (client: SocketClient, message: ChatMessage, token?: string) =>
  client.request("chat:append-conversation-node", { projectPath: project.path, chatId, token, message });
const history = (client: SocketClient) =>
  client.request("chat:get-conversation-history", project.path, chatId);
const commit = (client: SocketClient, { messages, activeBranchPath, revision }: ConversationSnapshot) =>
  client.request(
    "chat:commit-conversation-history",
    project.path,
    chatId,
    messages,
    activeBranchPath,
    revision,
  );
/**
 * Fills each answer with the text but keeps the revision, so a commit of the result counts as made
 * from the given snapshot.
 */
const withText = (snapshot: ConversationSnapshot, text: string): ConversationSnapshot => ({
  ...snapshot,
  messages: snapshot.messages.map((message) =>
    message.isUser
      ? message
      : {
          ...message,
          messageData: { ...message.messageData, responseContent: [{ type: "raw_text", content: text }] },
        },
  ) as ChatMessage[],
});
/**
 * One list of waiting prompts per queue event, the newest last. The client must watch the chat
 * first.
 */
const queues = (client: SocketClient) =>
  client
    .events("remote-session:event")
    .flatMap(({ event }) =>
      event.kind === "queue" ? [event.data.messages.map(({ prompt }) => prompt)] : [],
    );

it("runs one turn at a time, in the order of sending, and shows who waits", async () => {
  second.send("remote-session:watch", chatId);
  // The elements are awaited one after another, which fixes the order across both clients: "one"
  // runs and the other three wait.
  const turns = [
    await reserve(first, "one"),
    await reserve(second, "two"),
    await reserve(first, "three"),
    await reserve(second, "four"),
  ];
  expect(await turns[0].admitted).toEqual({ messages: [], activeBranchPath: [], revision: 0 });
  const question = userMessage("one");
  await append(first, question, turns[0].token);
  await vi.waitFor(() => expect(queues(second).at(-1)).toEqual(["two", "three", "four"]));

  expect(await second.request("remote-session:cancel-queued", chatId, turns[1].token)).toBe(true);
  await expect(turns[1].admitted).rejects.toThrow(/\bAbortError\b/);
  // The same token a second time gives false, as that turn no longer waits.
  expect(await second.request("remote-session:cancel-queued", chatId, turns[1].token)).toBe(false);
  // The last argument must name the turn that is running. With another one nothing moves; with the
  // token of "one", "four" goes ahead of "three".
  const next = ["remote-session:move-queued-next", chatId, turns[3].token] as const;
  expect(await second.request(...next, "another turn")).toBe(false);
  expect(await second.request(...next, turns[0].token)).toBe(true);
  await vi.waitFor(() => expect(queues(second).at(-1)).toEqual(["four", "three"]));

  expect(await first.request("chat:is-generating", chatId)).toBe(true);
  await first.request("chat:release-turn", chatId, turns[0].token);
  // The snapshot is taken on admission, not on reservation: it holds the question that "one"
  // appended while "four" was waiting.
  expect((await turns[3].admitted).messages).toEqual([question]);
  // Releasing a finished turn again must not free the chat, which now belongs to "four".
  await first.request("chat:release-turn", chatId, turns[0].token);
  expect(await first.request("chat:is-generating", chatId)).toBe(true);
  await second.request("chat:release-turn", chatId, turns[3].token, true);
  await turns[2].admitted;
  await first.request("chat:release-turn", chatId, turns[2].token);
  expect(await first.request("chat:is-generating", chatId)).toBe(false);
  expect(queues(second).at(-1)).toEqual([]);
  const numbers = second.events("remote-session:event").map(({ seq }) => seq);
  // Holds only if the numbers rise and none comes twice; gaps are allowed.
  expect(numbers).toEqual([...new Set(numbers)].sort((a, b) => a - b));
});

it("refuses what was made from an older revision, and stores nothing of it", async () => {
  const question = userMessage("Hi");
  await append(first, question);
  const base = await append(first, reply(question.id));
  // Both commits start from the same base. The first raises the revision by one, so the second is
  // out of date, and the history must still equal what the first got back.
  const accepted = await commit(first, withText(base, "from the first"));
  expect(accepted.revision).toBe(base.revision + 1);
  await expect(commit(second, withText(base, "from the second"))).rejects.toThrow(
    "CHAT_HISTORY_STALE_REVISION",
  );
  expect(await history(second)).toEqual(accepted);
});

it.each([
  ["closed", (client: SocketClient) => client.close()],
  [
    "loaded anew",
    (_client: SocketClient, windowId: string) => connectClient(testbed.vantre.address, windowId),
  ],
])("frees the chats of a page that was %s in mid-turn", async (_how, leave) => {
  // In the second case a new connection with this id takes the place of the old one, which the
  // test doesn't close. Both turns of the leaving page, the running and the waiting one, must go
  // before `second` is admitted.
  const windowId = randomUUID();
  const leaving = await connectClient(testbed.vantre.address, windowId);
  await reserve(leaving, "running");
  await reserve(leaving, "waiting");
  const waiting = await reserve(second, "second");
  await leave(leaving, windowId);
  await waiting.admitted;
  await second.request("chat:release-turn", chatId, waiting.token);
  expect(await second.request("chat:is-generating", chatId)).toBe(false);
  expect(second.events("chat:generating-changed").at(-1)).toEqual({ chatId, isGenerating: false });
});

it("leaves no chat behind when a send was blocked, and lists it from its first message on", async () => {
  const blocked = await reserve(first, "blocked");
  await blocked.admitted;
  await first.request("chat:release-turn", chatId, blocked.token);
  expect(await first.request("chat:get-all-chats", project.path)).toEqual([]);
  await append(first, userMessage("Hi"));
  // The trailing slash must lead to the same project. The single event below also shows that the
  // blocked turn announced nothing.
  const [chat] = await first.request("chat:get-all-chats", `${project.path}/`);
  expect(chat).toMatchObject({ id: chatId, title: "Chat" });
  await vi.waitFor(() =>
    expect(second.events("remote-session:sessions-changed")).toEqual([{ projectPath: project.path }]),
  );
});

it("loses no acknowledged revision when it's killed while commits stream in", async () => {
  const question = userMessage("Hi");
  await append(first, question);
  let acknowledged = await append(first, reply(question.id));
  let text = "";
  const streaming = (async () => {
    for (;;) {
      // The text grows before the commit is sent, so at the kill it can be one sentence ahead of
      // `acknowledged`.
      text += "More and more of an answer. ";
      acknowledged = await commit(first, withText(acknowledged, text));
    }
  })();
  await expect.poll(() => acknowledged.revision).toBeGreaterThan(100);
  // The rejection is expected in the same step as the kill, so that it never goes unhandled; it's
  // also what ends the endless loop.
  await Promise.all([testbed.vantre.stop("SIGKILL"), expect(streaming).rejects.toThrow("closed")]);

  await testbed.restart();
  const found = await history(testbed.client);
  // One more than acknowledged is fine: the commit was stored but its answer got lost. If 120 was
  // acknowledged and 121 is found, the history must hold the text sent last, complete.
  expect(found.revision - acknowledged.revision).toBeOneOf([0, 1]);
  if (found.revision === acknowledged.revision) expect(found).toEqual(acknowledged);
  else expect(found).toEqual(withText({ ...acknowledged, revision: found.revision }, text));
  const files = await readdir(join(project.path, ".vantre"));
  // The exact list also rules out leftovers of an interrupted write beside the chats.
  expect(files.sort()).toEqual([".gitignore", "chats"]);
  expect(await readFile(join(project.path, ".vantre", ".gitignore"), "utf8")).toContain("/chats/");
});
