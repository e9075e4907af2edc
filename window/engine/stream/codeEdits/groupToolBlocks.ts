/*
 * Walks the blocks once, gathering neighbouring tool blocks into a run. Any other block, or a tool
 * that isFoldBoundaryTool picks out, ends the run and keeps its own place after it.
 */
import type { StreamBlock, ToolBlock } from "../../../chat";
import { isFoldBoundaryTool } from "../../reply/segmentFolding";

const isGroupable = (block: StreamBlock): block is ToolBlock => {
  if (block.type !== "tool") return false;
  const { toolName, payload } = block.data;
  return !isFoldBoundaryTool({ toolName: toolName || payload?.name || payload?.displayName || "" });
};

/** Joins consecutive tool calls, so that a finished reply shows them as one group. */
export function groupToolBlocks(blocks: readonly StreamBlock[]): StreamBlock[] {
  const grouped: StreamBlock[] = [];
  let run: ToolBlock[] = [];
  const endRun = () => {
    const [first] = run;
    if (run.length > 1)
      grouped.push({
        type: "tool_group",
        order: first.order,
        content: "",
        data: { tools: run, toolCount: run.length },
      });
    else grouped.push(...run);
    // A new array is needed here because the group just pushed holds the old one as its tools.
    run = [];
  };
  for (const block of blocks) {
    if (isGroupable(block)) run.push(block);
    else {
      endRun();
      grouped.push(block);
    }
  }
  endRun();
  return grouped;
}
