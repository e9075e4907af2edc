import type { DagChild } from "../../../contract";
import type { Tool } from "../../agent/tools/tool";
import type { ToolSource, ToolTable } from "../../agent/tools/toolTable";
import type { Graphs } from "../graphs";
import type { TestRuns } from "../testRuns/testRuns";

import {
  limitForChild,
  planningTools,
  reportTools,
  resolveDagTask,
  submitRevisionVerdict,
} from "./graphTools";
import { mayPlan } from "./mayPlan";

/**
 * With these tools, a chat can plan its work as a graph of tasks. Child chats then carry out the tasks. They get only
 * the tools that they need for that.
 */
export function offerGraphTools(table: ToolTable, graphs: Graphs, testRuns: TestRuns): ToolSource {
  const planning = [...planningTools(graphs), resolveDagTask(graphs)];

  function childTools(child: DagChild): Tool[] {
    const plan = graphs.plans.get(child.parentSessionId);
    if (!plan) return [];
    const reporter = { graphs, plan, child };
    return [...reportTools(reporter, testRuns), submitRevisionVerdict(reporter)];
  }

  table.addRule((tools, { chatId }) => {
    const child = graphs.child(chatId);
    if (!child) return tools;
    return tools
      .filter(({ name }) => child.allowedTools.includes(name))
      .map((tool) => limitForChild(tool, child, graphs));
  });
  return (user) => {
    const child = graphs.child(user.chatId);
    if (child) return childTools(child);
    return mayPlan(user) ? planning : [];
  };
}
