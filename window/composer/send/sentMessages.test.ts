// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { Answer } from "../../../contract";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { DEFAULT_INPUT, promptInputStore } from "../../chat";
import { setProjectStorageItem } from "../../core";
import { takeBackSent } from "./sentMessages";

const PROJECT = "/work/app";

// The stored draft has the id "x" in each row. "Hel" is part of the host's "Hello", so the host's
// text replaces it. "Hello you" isn't, so it stays. The draft "y" has an id that the stored one
// lacks, so it's put in front with a line break.
it.each<[what: string, stored: string, answer: Answer<"chat:take-sent">, expected: string]>([
  ["was never sent", "Hello", { isSent: false, drafts: [] }, "Hello"],
  ["is in the chat", "Hello", { isSent: true, drafts: [] }, ""],
  [
    "is older than what was sent",
    "Hel",
    { isSent: false, drafts: [{ id: "x", draft: { text: "Hello" } }] },
    "Hello",
  ],
  [
    "was changed since it came back",
    "Hello you",
    { isSent: false, drafts: [{ id: "x", draft: { text: "Hello" } }] },
    "Hello you",
  ],
  [
    "stands behind another message",
    "yesterday",
    { isSent: false, drafts: [{ id: "y", draft: { text: "yes" } }] },
    "yes\nyesterday",
  ],
])("a stored draft that %s", async (what, stored, answer, expected) => {
  const transport = createFakeTransport();
  // The rows give only the text. The defaults fill in the other fields, whose lists are joined
  // when a draft is given back.
  const drafts = answer.drafts.map(({ id, draft }) => ({ id, draft: { ...DEFAULT_INPUT, ...draft } }));
  transport.answer("chat:take-sent", () => ({ ...answer, drafts }));
  transport.answer("chat:drop-sent", () => null);
  Object.assign(window, createBridge(transport, { isDictationWindow: false, isExecutorWindow: false }));
  // The row's name serves as the chat id, so no row finds the draft of another.
  setProjectStorageItem(PROJECT, `draft:${what}`, { ids: ["x"], text: stored, editorStateJSON: null });
  promptInputStore.getState().setCurrentPath(PROJECT);
  promptInputStore.getState().openInput(what);
  await takeBackSent(what, PROJECT);
  expect(promptInputStore.getState().getInput(what).text).toBe(expected);
  const dropped = transport.sent.flatMap(([channel, , , id]) => (channel === "chat:drop-sent" ? id : []));
  // The host is told to drop each draft it returned, even "Hello" in the fourth row, which isn't
  // put into the composer.
  expect(dropped).toEqual(drafts.map(({ id }) => id));
});
