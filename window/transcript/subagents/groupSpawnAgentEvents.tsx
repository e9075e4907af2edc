import type { ReactElement } from "react";
import type { ResponseContentItem } from "../../../contract";
import { lazyView } from "../../kit";
import type { ModelSize } from "../status/modelColors";
import { collectSubagentCalls, isSpawnAgentEvent } from "./subagentCalls";

const SubagentCallGroup = lazyView(async () => (await import("./SubagentCallGroup")).SubagentCallGroup);
const SubagentCallDisplay = lazyView(async () => (await import("./SubagentCallDisplay")).SubagentCallDisplay);

/**
 * What stands at the place of an agent's call: its card, one for all calls that follow it, nothing for
 * a call that an earlier card holds, or undefined for any other part of the reply.
 */
export function groupSpawnAgentEvents(
  items: readonly ResponseContentItem[],
  index: number,
  modelType?: ModelSize,
): ReactElement | null | undefined {
  if (!isSpawnAgentEvent(items[index])) return undefined;
  const calls = collectSubagentCalls(items, index);
  if (!calls) return null;
  const [first] = calls;
  return calls.length === 1 ? (
    <SubagentCallDisplay key={`subagent-${first.toolCallId}`} {...first} modelType={modelType} />
  ) : (
    <SubagentCallGroup key={`subagent-group-${first.toolCallId}`} items={calls} modelType={modelType} />
  );
}
