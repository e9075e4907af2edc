// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { BrowserCopy, UnsentMessage } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { findProjectStorageKeys, getProjectStorageItem, setProjectStorageItem } from "../../core";
import { dropMessage, findDrafts, messageIdOf, sendMessage, writeDraft } from "./drafts";
import { EMPTY_DRAFT } from "./promptInput";

const PROJECT = "/work/drafts";
const draft = (text: string) => ({ ...EMPTY_DRAFT, text });
const copies = () =>
  findProjectStorageKeys(PROJECT, "draft:").map(
    (key) => getProjectStorageItem<BrowserCopy>(PROJECT, key)?.draft?.text,
  );

let host: ReturnType<typeof createFakeTransport>;
/**
 * Each sent entry holds the channel name first and the message third. The chat id between them is
 * skipped.
 */
const told = (channel: string) =>
  host.sent.flatMap(([name, , message]) => (name === channel ? [message as UnsentMessage] : []));
// The map of messages being written lives in the drafts module and isn't reset here, so each test
// uses a chat id of its own.
beforeEach(() => {
  localStorage.clear();
  host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
});

it("has the browser keep each message until the host has it as it is now", async () => {
  let confirm = () => {};
  host.answer("unsent:write", () => new Promise<void>((resolve) => (confirm = resolve)));
  writeDraft(PROJECT, "a", draft("Hel"));
  await vi.waitFor(() => expect(told("unsent:write")).toHaveLength(1));
  // The next write replaces `confirm`, so the first write's resolver is saved to answer the two
  // separately.
  const confirmFirst = confirm;
  writeDraft(PROJECT, "a", draft("Hello"));
  await vi.waitFor(() => expect(told("unsent:write")).toHaveLength(2));
  confirmFirst();
  // "Hello" is already the only copy, so waiting for that would prove nothing. The timeout lets
  // the first write's cleanup run, which must spare the copy because its `modifiedAt` is newer.
  await new Promise((resolve) => setTimeout(resolve));
  expect(copies()).toEqual(["Hello"]);
  confirm();
  await vi.waitFor(() => expect(copies()).toEqual([]));

  // Without the host's confirmation, the copies stay.
  await sendMessage(PROJECT, "a", draft("Hello"));
  // Sending ended the first message, so this text gets a new id and its own storage key instead of
  // overwriting "Hello".
  writeDraft(PROJECT, "a", draft("and"));
  expect(copies()).toEqual(["Hello", "and"]);
});

it("gives each message one id, from its first letter until it's sent", async () => {
  for (const channel of ["unsent:write", "unsent:send"]) host.answer(channel, () => {});
  writeDraft(PROJECT, "b", draft("One"));
  const id = messageIdOf("b");
  writeDraft(PROJECT, "b", draft("One more"), ["returned"]);
  await sendMessage(PROJECT, "b", draft("One more"));
  writeDraft(PROJECT, "b", draft("Two"));
  expect(messageIdOf("b")).not.toBe(id);
  // Dropping by id writes a null draft for the old message, the fourth entry below, and leaves
  // "Two" as the composer's message.
  await dropMessage(PROJECT, "b", id);
  expect(told("unsent:write").map((message) => [message.id === id, message.draft?.text])).toEqual([
    [true, "One"],
    [true, "One more"],
    [false, "Two"],
    [true, undefined],
  ]);
  // The id given with the second write was remembered and goes out with the send.
  expect(told("unsent:send")).toMatchObject([{ id, includes: ["returned"] }]);
});

it("hands over what earlier pages couldn't tell the host, and what earlier versions kept", async () => {
  await sendMessage(PROJECT, "c", draft("Unheard"));
  // This bare draft has no id, and its key still ends in the chat id, so it's found. The 5 is read
  // as null and the null list as empty.
  setProjectStorageItem(PROJECT, "draft:c", { text: "Of old", editorStateJSON: 5, attachments: null });
  host.answer("unsent:find-drafts", (_project: string, _chat: string, given: BrowserCopy[]) => ({
    left: given,
    elsewhere: null,
  }));
  const { left } = await findDrafts(PROJECT, "c");
  expect(left.map((message) => message.draft).sort((a, b) => a.text.localeCompare(b.text))).toEqual([
    draft("Of old"),
    draft("Unheard"),
  ]);
  // Once the host has answered, both copies go. The bare one counts as modified at 0 on both sides
  // of the comparison.
  expect(copies()).toEqual([]);
});

it("shows what another window is writing once", async () => {
  host.answer("unsent:find-drafts", () => ({ left: [], elsewhere: { id: "x", draft: draft("theirs") } }));
  expect((await findDrafts(PROJECT, "d")).elsewhere?.draft.text).toBe("theirs");
  // The host answers the same again, but the first call gave the chat a message of its own, so the
  // other window's draft is no longer offered.
  expect((await findDrafts(PROJECT, "d")).elsewhere).toBeNull();
});
