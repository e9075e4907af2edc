import type { DagChild } from "../../../contract";
import type { Tool } from "../../agent/tools/tool";
import type { ToolTable } from "../../agent/tools/toolTable";
import type { Graphs } from "../graphs";
import type { TestRuns } from "../testRuns/testRuns";
import { limitForChild } from "./limitForChild";
import { planningTools } from "./planning";
import { reportTools } from "./reports";
import { resolveDagTask } from "./resolveDagTask";
import { submitRevisionVerdict } from "./submitRevisionVerdict";

/** A chat plans where the user has turned that on. A child gets the tools of its role, and no others. */
export function offerGraphTools(table: ToolTable, graphs: Graphs, testRuns: TestRuns): void {
  const planning = [...planningTools(graphs), resolveDagTask(graphs)];

  function childTools(child: DagChild): Tool[] {
    const plan = graphs.plans.get(child.parentSessionId);
    if (!plan) return [];
    const reporter = { graphs, plan, child };
    return [...reportTools(reporter, testRuns), submitRevisionVerdict(reporter)];
  }

  table.addSource(({ chatId, agent, options }) => {
    const child = graphs.child(chatId);
    if (child) return childTools(child);
    return !agent && options?.disableDAGTools === false ? planning : [];
  });
  table.addRule((tools, { chatId }) => {
    const child = graphs.child(chatId);
    if (!child) return tools;
    return tools
      .filter(({ name }) => child.allowedTools.includes(name))
      .map((tool) => limitForChild(tool, child, graphs.plans.get(child.parentSessionId)));
  });
}
