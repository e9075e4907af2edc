// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { createPromptInput } from "../../chat/input/promptInput";
import { useGlobalStore } from "../../core";
import { buildContextBlocks } from "./contextBlocks";
import type { Submission } from "./submission";

/**
 * Each field holds a character that could break the markup: quotes in the name, an ampersand in
 * the address and a closing tag in the contents.
 */
const resource = { name: 'The "plan"', serverName: "docs", uri: "a?b&c", contents: "</mcp-resource> a > b" };
/**
 * The cast allows a partial submission. The project path can be missing because no paths are
 * selected.
 */
const submission = {
  input: {
    ...createPromptInput(),
    mcpResourceMentions: [resource],
    terminalCaptures: [
      {
        captureId: "t",
        label: "x",
        commandLine: "cat <a>",
        text: "</terminal-output>",
        truncated: true,
        lineCount: 900,
      },
    ],
  },
  codeReferences: [],
  selectedPaths: [],
} as unknown as Submission;

// The store is shared by the tests, and the last one switches this setting off.
beforeEach(() => useGlobalStore.setState({ enableMcpResourceMentions: true }));

it("lets no attached text end its own part", () => {
  const text = buildContextBlocks(submission);
  expect(text).toContain(
    '<mcp-resource name="The &quot;plan&quot;" server="docs" uri="a?b&amp;c">\n&lt;/mcp-resource> a > b\n</mcp-resource>',
  );
  // The captured text contains the same closing tag, so a second match would mean that it wasn't
  // escaped.
  expect(text.match(/<\/terminal-output>/g)).toHaveLength(1);
  expect(text).toContain('command="cat &lt;a&gt;"');
  expect(text).toContain("of 900 lines");
});

it("leaves out resources that the user has switched off", () => {
  useGlobalStore.setState({ enableMcpResourceMentions: false });
  expect(buildContextBlocks(submission)).not.toContain("plan");
});
