import type { DagChild } from "../../../contract";
import { isInside } from "../../agent/paths/chatPaths";
import { type PreparedCall, type Tool, ToolError } from "../../agent/tools/tool";
import { followLinks } from "../../files/disk/followLinks";
import { keepFolder } from "./keepFolder";

const REPORT_INSTEAD = "If a test is wrong, say so with ReportBlocked.";

/** What a usual tool may not do in a child's hands. */
export function limitForChild(tool: Tool, { protectedPaths }: DagChild): Tool {
  const testDir = protectedPaths?.testDir;
  if (tool.name === "Bash")
    return {
      ...tool,
      async prepare(input, context) {
        // The news of its end would wake the chat behind the orchestrator's back.
        if (input.background)
          throw new ToolError("You can't run commands in the background. Give it a longer timeout instead.");
        const call = await tool.prepare(input, context);
        return testDir ? { ...call, run: () => runAndPutBack(call, testDir) } : call;
      },
    };
  if (!testDir || (tool.name !== "Write" && tool.name !== "Edit")) return tool;
  return {
    ...tool,
    async prepare(input, context) {
      const path = context.paths.resolve(input.file_path);
      if (isInside(await followLinks(path), await followLinks(testDir)))
        throw new ToolError(
          `${context.paths.label(path)} belongs to the task's tests, which you may not change. ${REPORT_INSTEAD}`,
        );
      return tool.prepare(input, context);
    },
  };
}

async function runAndPutBack(call: PreparedCall, testDir: string) {
  const putBack = await keepFolder(testDir);
  const [outcome] = await Promise.allSettled([call.run()]);
  const restored = await putBack();
  const note = `\n[The command changed the task's tests, so these were put back: ${restored.join(", ")}. ${REPORT_INSTEAD}]`;
  if (outcome.status === "rejected") {
    if (restored.length && outcome.reason instanceof ToolError) outcome.reason.message += note;
    throw outcome.reason;
  }
  if (restored.length) throw new ToolError(`${outcome.value.forModel}${note}`);
  return outcome.value;
}
