/*
 * Lets the model find MCP tools by words when there are too many to list. A search adds the names
 * of its best matches to the shared set `found`, and `toolsKnownIn` reads the same names back out
 * of the search's text answer in the conversation.
 */
import { blocksOf } from "../../agent/loop/conversation";
import { shownText } from "../../agent/loop/tokenSize";
import { rankByWords } from "../../agent/tools/rankByWords";
import type { Tool } from "../../agent/tools/tool";
import type { ModelMessage } from "../../models/modelCall";

const NAME = "tool_search";
const MOST_FOUND = 5;

export const toolSearch = (tools: Tool[], servers: string[], found: Set<string>): Tool => ({
  name: NAME,
  description: `Finds tools of the connected MCP servers (${servers.join(", ")}); they are too many to be listed. What it finds can be called from then on.`,
  parameters: {
    type: "object",
    properties: { query: { type: "string", description: "What the tool should do, or its name" } },
    required: ["query"],
  },
  prepare: ({ query }) => ({
    run() {
      const best = rankByWords(tools, query).slice(0, MOST_FOUND);
      for (const { name } of best) found.add(name);
      // The form `- name: words` must fit the pattern in `toolsKnownIn`. Only a description's
      // first line is kept, so its other lines can't be read as further entries.
      const lines = best.map(
        ({ name, description }) => `- ${name}: ${description.split("\n")[0].slice(0, 200)}`,
      );
      return {
        raw: best.length ? `You can now call:\n${lines.join("\n")}` : "No tool fits. Try other words.",
      };
    },
  }),
});

/**
 * Returns the tools that the model has called in this conversation or found with `tool_search`, the latest first. It
 * may call them again, so they must be listed in its next request.
 */
export function toolsKnownIn(conversation: readonly ModelMessage[]): Set<string> {
  const names: string[] = [];
  const searches = new Set<string>();
  for (const block of conversation.flatMap(blocksOf)) {
    if (block.type === "tool_use") {
      names.push(block.name);
      if (block.name === NAME) searches.add(block.id);
    } else if (block.type === "tool_result" && searches.has(block.tool_use_id))
      names.push(...Array.from(shownText(block.content).matchAll(/^- (\S+): /gm), ([, name]) => name));
  }
  // A set keeps the first of equal names, so after the reversal the latest use counts: a, b, a
  // becomes a, b.
  return new Set(names.reverse());
}
