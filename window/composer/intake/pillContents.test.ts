// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import type { FileMentionContext } from "../../../contract";
import { buildMcpToken, buildMentionToken, buildTerminalToken, promptInputStore } from "../../chat";
import { isTakingIn, takenIn } from "../chatInput/composerStore";
import { handleComposerChange } from "./handleComposerChange";
import { handleMentionSelect } from "./handleMentionSelect";
import { copyPillContents, forgetPillContents, holdPillContents, pastePillContents } from "./pillContents";

/**
 * The name and URI contain brackets, parentheses and "::", which also delimit a resource token, so
 * building and parsing must keep them apart.
 */
const resource = { name: "A (draft) [1]", serverName: "docs", uri: "file:///a(1)::b.md", contents: "text" };
/**
 * Each path gets the same display name, which lets two different files compete for `a.ts`.
 */
const file = (path: string): FileMentionContext => ({
  kind: "file",
  path,
  displayName: "a.ts",
  relativePath: path.replace("/p/", ""),
});
const capture = { captureId: "t1", label: "npm test", commandLine: "npm test", text: "ok", lineCount: 1 };
const tokens = [
  buildMentionToken("file", "a.ts"),
  buildMcpToken(resource.name, resource.serverName, resource.uri),
  buildTerminalToken("t1", "npm test"),
];

const { setInput, getInput } = promptInputStore.getState();
/**
 * Goes through the real change handler, so each write also updates the held contents.
 */
const write = (chatId: string, text: string) => handleComposerChange(chatId, text, text.length);
const held = (chatId: string) => {
  const { fileMentionContexts, mcpResourceMentions, terminalCaptures } = getInput(chatId);
  return [
    fileMentionContexts.map(({ relativePath }) => relativePath),
    mcpResourceMentions.map(({ contents }) => contents),
    terminalCaptures.map(({ text }) => text),
  ];
};
const all = [["src/a.ts"], ["text"], ["ok"]];

beforeEach(() => {
  // The known contents live in a map outside the store and would otherwise carry over from one
  // test to the next.
  for (const chat of ["one", "two"]) forgetPillContents(chat);
  setInput("two", { text: "", fileMentionContexts: [], mcpResourceMentions: [], terminalCaptures: [] });
  setInput("one", {
    fileMentionContexts: [file("/p/src/a.ts")],
    mcpResourceMentions: [resource],
    terminalCaptures: [capture],
  });
  write("one", `See ${tokens.join(" and ")}.`);
});

it("gives a pill that comes back what it stood for, until the message is sent", () => {
  expect(held("one")).toEqual(all);
  write("one", `See ${tokens[1]}.`);
  expect(held("one")).toEqual([[], ["text"], []]);
  write("one", "");
  expect(held("one")).toEqual([[], [], []]);
  write("one", `${tokens.join(" ")} again`);
  expect(held("one")).toEqual(all);
  write("one", "");
  // The text is emptied before this call. The other way round, the next write would learn the
  // contents again from the lists still in the store.
  forgetPillContents("one");
  write("one", tokens.join(" "));
  expect(held("one")).toEqual([[], [], []]);
});

it("takes along with copied pills what they stand for, also where their name means another file", () => {
  const data = new Map([["text/plain", tokens.join(" ")]]);
  const clipboard = {
    getData: (type: string) => data.get(type) ?? "",
    setData: (type: string, value: string) => data.set(type, value),
  } as unknown as DataTransfer;
  copyPillContents("one", clipboard);
  write("two", tokens[0]);
  // In this chat `a.ts` now means the file in `lib`. The pasted one has another path but the same
  // base name, so it is renamed to `src/a.ts`, in the text as well as in its content.
  holdPillContents("two", { list: "fileMentionContexts", item: file("/p/lib/a.ts") });
  const pasted = pastePillContents("two", "/p", clipboard);
  write("two", `${tokens[0]} ${pasted}`);
  expect(pasted).toBe([buildMentionToken("file", "src/a.ts"), ...tokens.slice(1)].join(" "));
  expect(held("two")).toEqual([["lib/a.ts", "src/a.ts"], ["text"], ["ok"]]);
  // Without the extra clipboard entry, a chat that knows none of these mentions gets them as plain
  // names after an "@".
  data.delete("x-vantre-pills");
  expect(pastePillContents("new", "/p", clipboard)).toBe(`@a.ts @${resource.name} @npm test`);
});

it("waits for a resource only as long as it's mentioned, and has its contents when the mention comes back", async () => {
  // Replaced once the read starts, so that the test decides when the server answers.
  let answer = (_: unknown) => {};
  const readResource = () => new Promise((resolve) => (answer = resolve));
  vi.stubGlobal("mcpAPI", { readResource });
  // Not awaited: the handler runs synchronously up to the read, so the chat is already taking in
  // the resource at the next line.
  const reading = handleMentionSelect("two", { type: "resource", data: resource }, (token) =>
    write("two", token),
  );
  expect(isTakingIn("two")).toBe(true);
  const ready = takenIn("two");
  // Removing the mention ends the wait although the read is still open.
  write("two", "");
  expect(await ready).toBe(true);
  // The late answer goes to the known contents but not to the message, whose text is empty.
  // Writing the token again then brings it back without a second read.
  answer([{ text: "text" }]);
  await reading;
  write("two", tokens[1]);
  expect(held("two")).toEqual([[], ["text"], []]);
  vi.unstubAllGlobals();
});
