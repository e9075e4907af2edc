import type { DagChild, TestPaths } from "../../../contract";
import { isInside } from "../../agent/paths/chatPaths";
import { type PreparedCall, type Tool, ToolError } from "../../agent/tools/tool";
import { followLinks } from "../../disk/followLinks";
import type { Graphs } from "../graphs";
import { isTestSource } from "../testRuns/watchTests";

const REPORT_INSTEAD = "If a test is wrong, say so with ReportBlocked.";

/**
 * In a task graph, one child chat writes a task's tests and another implements the task. This limits the tools of both:
 * neither can change the tests of other tasks, and the second can't change its own task's tests.
 */
export function limitForChild(tool: Tool, child: DagChild, graphs: Graphs): Tool {
  const { parentSessionId, taskId, protectedPaths } = child;
  const { testDir } = protectedPaths ?? {};
  const { keptTests } = graphs;
  if (tool.name === "Bash")
    return {
      ...tool,
      async prepare(input, context) {
        // When a background command ends, the chat's model writes another reply to use its result. The plan wouldn't
        // notice that reply.
        if (input.background)
          throw new ToolError("You can't run commands in the background. Give it a longer timeout instead.");
        const call = await tool.prepare(input, context);
        const run = async () => {
          if (protectedPaths) return runAndPutBack(call, protectedPaths, graphs);
          // This agent writes the task's tests, so what its commands change there must stay.
          const own = graphs.plans.get(parentSessionId)?.tasks.get(taskId)?.testDir;
          return own ? keptTests.write(own, async () => call.run()) : call.run();
        };
        return { ...call, run: () => keptTests.keep(graphs.testsAtWork(child), run) };
      },
    };
  if (tool.name !== "Write" && tool.name !== "Edit") return tool;
  return {
    ...tool,
    async prepare(input, context) {
      const path = context.paths.resolve(input.file_path);
      const target = await followLinks(path);
      if (testDir && isInside(target, await followLinks(testDir)))
        throw new ToolError(
          `${context.paths.label(path)} belongs to the task's tests, which you may not change. ${REPORT_INSTEAD}`,
        );
      for (const other of graphs.othersWithTests(child))
        if (isInside(target, await followLinks(other.testDir)))
          throw new ToolError(
            `${context.paths.label(path)} belongs to the tests of task "${other.id}", which you may not change.`,
          );
      return tool.prepare(input, context);
    },
  };
}

async function runAndPutBack(call: PreparedCall, { testDir, testScript }: TestPaths, { keptTests }: Graphs) {
  const { outcome, restored, removed } = await keptTests.keepFrom(testDir, async () => call.run());
  let note = "";
  if (restored.length)
    note += `\n[The command changed the task's tests, so these were put back: ${restored.join(", ")}. ${REPORT_INSTEAD}]`;
  if (removed.length)
    note += `\n[Nothing may be added to the task's test folder, so these were removed: ${removed.join(", ")}.]`;
  if (outcome.status === "rejected") {
    if (outcome.reason instanceof ToolError) outcome.reason.message += note;
    throw outcome.reason;
  }
  const forModel = `${outcome.value.forModel}${note}`;
  if (restored.some((name) => isTestSource(name, testScript))) throw new ToolError(forModel);
  // If only other files were changed, such as snapshots, the call succeeds, since the tests themselves may have written
  // them.
  return note ? { ...outcome.value, forModel } : outcome.value;
}
