// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { promptInputStore } from "../../chat";
import { buildMcpToken, buildMentionToken, buildTerminalToken } from "../../transcript";
import { handleComposerChange } from "./handleComposerChange";

it("drops what a mention stands for with the mention, and nothing else", () => {
  // The name and address contain brackets, parentheses and "::", so the mention must still be
  // recognised when its own values hold punctuation.
  const resource = { name: "A (draft) [1]", serverName: "docs", uri: "file:///a(1)::b.md", contents: "text" };
  const file = { kind: "file", path: "/p/a.ts", displayName: "a.ts", relativePath: "a.ts" } as const;
  const capture = { captureId: "t1", label: "npm test", commandLine: "npm test", text: "ok", lineCount: 1 };
  // Made with the same builders as real mentions, in the order resource, file, capture.
  const tokens = [
    buildMcpToken(resource.name, resource.serverName, resource.uri),
    buildMentionToken("file", "a.ts"),
    buildTerminalToken("t1", "npm test"),
  ];
  const { setInput, getInput } = promptInputStore.getState();
  setInput("chat", {
    mcpResourceMentions: [resource],
    fileMentionContexts: [file],
    terminalCaptures: [capture],
  });
  // Applies a new text and returns how many resources, files and captures are still stored. The
  // store isn't refilled between calls, so each call starts from what the one before it left.
  const left = (text: string) => {
    handleComposerChange("chat", text, text.length);
    const { mcpResourceMentions, fileMentionContexts, terminalCaptures } = getInput("chat");
    return [mcpResourceMentions.length, fileMentionContexts.length, terminalCaptures.length];
  };
  expect(left(`See ${tokens.join(" and ")}.`)).toEqual([1, 1, 1]);
  // Without the file's token only the file goes: [1, 1, 1] becomes [1, 0, 1], and the mentions on
  // both sides of it stay.
  expect(left(`See ${tokens[0]} and ${tokens[2]}.`)).toEqual([1, 0, 1]);
  expect(left(`See ${tokens[0]}.`)).toEqual([1, 0, 0]);
  expect(left("See")).toEqual([0, 0, 0]);
});
