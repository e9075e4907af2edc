import type { DagChild } from "../../../contract";
import type { Tool } from "../../agent/tools/tool";
import { onFirstUse, type ToolTable } from "../../agent/tools/toolTable";
import type { Graphs } from "../graphs";
import type { TestRuns } from "../testRuns/testRuns";

const loadTools = () => import("./graphTools");

/** A chat plans where the user has turned that on. A child gets the tools of its role, and no others. */
export function offerGraphTools(table: ToolTable, graphs: Graphs, testRuns: TestRuns): void {
  const planning = onFirstUse(async () => {
    const { planningTools, resolveDagTask } = await loadTools();
    const tools = [...planningTools(graphs), resolveDagTask(graphs)];
    return () => tools;
  });

  async function childTools(child: DagChild): Promise<Tool[]> {
    const { reportTools, submitRevisionVerdict } = await loadTools();
    const plan = graphs.plans.get(child.parentSessionId);
    if (!plan) return [];
    const reporter = { graphs, plan, child };
    return [...reportTools(reporter, testRuns), submitRevisionVerdict(reporter)];
  }

  table.addSource((user) => {
    const { chatId, agent, options } = user;
    const child = graphs.child(chatId);
    if (child) return childTools(child);
    return !agent && options?.disableDAGTools === false ? planning(user) : [];
  });
  table.addRule(async (tools, { chatId }) => {
    const child = graphs.child(chatId);
    if (!child) return tools;
    const { limitForChild } = await loadTools();
    return tools
      .filter(({ name }) => child.allowedTools.includes(name))
      .map((tool) => limitForChild(tool, child, graphs.plans.get(child.parentSessionId)));
  });
}
