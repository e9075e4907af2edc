// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type ChatMessage, type ConversationSnapshot, PermissionMode } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport, type FakeTransport } from "../../bridge/fakeTransport";
import { buildConversationMutation } from "../history/buildMutation";
import { chatStore } from "../store/chatStore";
import { answerChats, message } from "../testing/fakeChatHost";
import { getChatStorage } from "./chatStorage";
import { createMessageWrites } from "./messageWrites";

const PROJECT = "/work/app";
const CHAT = "chat-1";
const first = message("a", null);

let transport: FakeTransport;
let host: ReturnType<typeof answerChats>;
let writes: ReturnType<typeof createMessageWrites>;
/**
 * The message as last changed by label, which may be ahead of what the host has stored.
 */
let held: ChatMessage;

beforeEach(() => {
  // Must precede createMessageWrites, so that the timers of its delayed writes are the fake ones.
  vi.useFakeTimers();
  transport = createFakeTransport();
  host = answerChats(transport);
  host.seed(CHAT, [first], ["a"]);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  // New for each test, so that no waiting update or unreported error carries over.
  writes = createMessageWrites();
  held = first;
});
afterEach(() => vi.useRealTimers());

/** Changes the label of the last changed message, and returns the change. */
function label(modelLabel: string) {
  const changed = { ...held, messageData: { ...held.messageData, modelLabel } } as ChatMessage;
  // The change is built against the previous label, not the host's. Labels "one" and "two"
  // therefore form a chain, in which the second change expects the first.
  const mutation = buildConversationMutation({ messages: [held], activeBranchPath: ["a"] }, [changed]);
  held = changed;
  return { mutation };
}
const stream = (text: string) => writes.upsertMessageForPath(PROJECT, CHAT, label(text));
const storedLabel = () =>
  (host.historyOf(CHAT).messages[0].messageData as { modelLabel?: string }).modelLabel;
const commits = () => transport.sent.filter(([channel]) => channel === "chat:commit-conversation-history");

describe("streamed updates", () => {
  // Each row gives the times of the updates and the time of the commit. After updates at 0 and
  // 400, the pause ends at 400 + 1500 = 1900. After 0, 1000 and 1900 it would end at 3400, but the
  // limit of 2000 from the first update comes earlier.
  it.each([
    ["goes out 1.5 s after a single update", [0], 1500],
    ["waits for a pause between updates", [0, 400], 1900],
    ["never waits longer than 2 s", [0, 1000, 1900], 2000],
  ])("%s", async (_, times, due) => {
    let now = 0;
    for (const time of times) {
      // The times count from the start of the test, so the clock moves on by the difference only.
      await vi.advanceTimersByTimeAsync(time - now);
      now = time;
      await stream(`at ${time}`);
    }
    // Stops 1 ms before the commit is due; the 2 ms below then lead to 1 ms after it. For the last
    // row, that is 1999 and 2001.
    await vi.advanceTimersByTimeAsync(due - now - 1);
    expect(commits()).toHaveLength(0);
    await vi.advanceTimersByTimeAsync(2);
    expect(commits()).toHaveLength(1);
    // The single commit holds the text of the last update, so the earlier ones were merged into
    // it.
    expect(storedLabel()).toBe(`at ${times.at(-1)}`);
  });

  it("go before an immediate write, so that the last change wins", async () => {
    await stream("one");
    await stream("two");
    await writes.saveMessagesForPath(PROJECT, CHAT, label("three"));
    // One commit for "one" and "two" together, and one for "three".
    expect(commits()).toHaveLength(2);
    expect(storedLabel()).toBe("three");
  });

  it("report a failed commit once, with the next flush", async () => {
    await stream("one");
    // The streamed change was built on the label before this one, so it no longer fits what the
    // host holds.
    host.change(CHAT, (stored) => ({
      ...stored,
      messageData: { ...stored.messageData, modelLabel: "other" },
    }));
    await expect(writes.flushSessionWrites(CHAT)).rejects.toThrow("CHAT_HISTORY_MUTATION_CONFLICT");
    // Passes only if the error was dropped once the flush above had reported it.
    await writes.flushSessionWrites(CHAT);
  });

  it("are all stored when a flush ends, those that came meanwhile too", async () => {
    await stream("one");
    // Not awaited yet, so that the next update arrives while the flush is running.
    const flushed = writes.flushSessionWrites(CHAT);
    await stream("two");
    await flushed;
    expect(storedLabel()).toBe("two");
  });
});

describe("a commit", () => {
  const commit = (text: string, onCommitted?: (snapshot: ConversationSnapshot) => void) =>
    writes.saveMessagesForPath(PROJECT, CHAT, { ...label(text), onCommitted });

  /** Lets another window store a change between reading and storing, `times` times. */
  function interfere(times: number) {
    let left = times;
    transport.answer("chat:get-conversation-history", () => {
      // Read before the other window's change, so the revision returned is already outdated when
      // the commit arrives.
      const history = host.historyOf(CHAT);
      if (left-- > 0) host.change(CHAT, (stored) => stored);
      return history;
    });
  }

  it("is tried three times against other writers", async () => {
    // The first two attempts meet an outdated revision and the third succeeds.
    interfere(2);
    const revisions: number[] = [];
    await commit("mine", ({ revision }) => revisions.push(revision));
    expect(storedLabel()).toBe("mine");
    // One entry means that the callback ran only for the attempt that was stored.
    expect(revisions).toEqual([host.historyOf(CHAT).revision]);
    // Now all three attempts fail, and the last error reaches the caller.
    interfere(3);
    await expect(commit("again")).rejects.toThrow("CHAT_HISTORY_STALE_REVISION");
  });

  it.each(["before", "after"])(
    "outlives a connection that breaks %s the host has stored it",
    async (when) => {
      const history = host.historyOf(CHAT);
      let isBroken = false;
      transport.answer("chat:commit-conversation-history", (_project, _chat, messages: ChatMessage[]) => {
        // In the "before" case, the first call stores nothing and the second one does. In the
        // "after" case, the first call stores the change and then fails, so the retry finds it in
        // the history it reads.
        if (isBroken || when === "after") host.seed(CHAT, messages, history.activeBranchPath);
        if (isBroken) return host.historyOf(CHAT);
        isBroken = true;
        // The commit recognizes a lost connection by the text of the error, so the wording matters
        // here.
        throw new Error("The connection to Vantre was lost.");
      });
      const onCommitted = vi.fn();
      await commit("mine", onCommitted);
      expect(storedLabel()).toBe("mine");
      // Also holds in the "after" case, where the retry has nothing to change but must still
      // report the stored change.
      expect(onCommitted).toHaveBeenCalledExactlyOnceWith(host.historyOf(CHAT));
    },
  );

  it("isn't made for what the host holds already", async () => {
    const change = label("same");
    // The host gets the same label by another way, so applying the change alters nothing.
    host.change(CHAT, () => held);
    const onCommitted = vi.fn();
    await writes.saveMessagesForPath(PROJECT, CHAT, { ...change, onCommitted });
    expect(commits()).toHaveLength(0);
    expect(onCommitted).not.toHaveBeenCalled();
  });
});

// The last column lists the titles sent to the host. The two default titles aren't sent, as the
// user didn't choose them.
it.each([
  ["Release plan", ["Release plan"]],
  ["Chat", []],
  ["New Chat", []],
])("gives a chat that the host has made itself the title %s, if it's the user's own", async (title, told) => {
  const chatId = await getChatStorage(PROJECT).createChat();
  await getChatStorage(PROJECT).renameChat(chatId, title);
  await writes.adoptMaterializedChatForPath(PROJECT, chatId);
  const renamed = transport.sent.filter(([channel]) => channel === "chat:rename-chat");
  // The title is the last argument of the rename call.
  expect(renamed.map((call) => call.at(-1))).toEqual(told);
  expect(getChatStorage(PROJECT).isEphemeral(chatId)).toBe(false);
});

it("has the host create a chat with the permission mode that it shows", async () => {
  const modes: unknown[] = [];
  transport.answer("chat:create-chat", (_project: string, _title: string, id: string, mode: unknown) => {
    modes.push(mode);
    // ensureChatExists throws unless the host answers with the id it was given.
    return id;
  });
  // Both channels fill the same list, so it shows each mode sent, whichever way it went.
  transport.answer("chat:updatePermissionMode", (_project: string, _id: string, mode: unknown) =>
    modes.push(mode),
  );
  const make = async (permissionMode: PermissionMode) => {
    const chatId = await getChatStorage(PROJECT).createChat();
    chatStore.getState().updateChatState({ permissionMode }, chatId);
    return chatId;
  };
  await getChatStorage(PROJECT).ensureChatExists(await make(PermissionMode.ReadOnly));
  await writes.adoptMaterializedChatForPath(PROJECT, await make(PermissionMode.AskBeforeEdits));
  // ensureChatExists sends the mode along with the creation, while adopting sends it separately,
  // as the chat already exists. Two entries mean that neither way sends it twice.
  expect(modes).toEqual([PermissionMode.ReadOnly, PermissionMode.AskBeforeEdits]);
});
