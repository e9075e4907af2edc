import { useContext, useEffect, useMemo, useState } from "react";
import type { ToolPayload } from "../../../contract";
import { useNow } from "../../kit";
import { useTaskRegistryStore } from "../../notices";
import { ReplyContext } from "../reply/replyContext";
import {
  hasEnded,
  normalizeSubagentStatus,
  readSubagentCall,
  resultRecordOf,
  type SubagentCallView,
  storedStatusOf,
} from "./subagentStatus";

/** A call counts as lost if it has neither a task nor a result this long after its reply ended. */
const LOST_MS = 5000;

export function useSubagentStatus(
  payload: ToolPayload,
  taskId?: string,
  toolCallId?: string,
): SubagentCallView {
  const record = useMemo(() => resultRecordOf(payload), [payload]);
  const task = useTaskRegistryStore(({ _tasksById, _taskIdByToolCallId }) => {
    const id = taskId ?? (record.task_id as string | undefined);
    return _tasksById.get(id ?? "") ?? _tasksById.get(_taskIdByToolCallId.get(toolCallId ?? "") ?? "");
  });
  const stored = storedStatusOf(payload);
  const isRunning = (task ? normalizeSubagentStatus(task.status) : stored) === "running";
  const now = useNow(isRunning ? 1000 : null);

  // While the reply is running, a call without a task may only be waiting for earlier calls.
  const isLive = useContext(ReplyContext)?.isLive ?? false;
  const isUnexplained = !isLive && !task && !hasEnded(stored);
  const [isLost, setLost] = useState(false);
  useEffect(() => {
    if (!isUnexplained) return;
    const timer = setTimeout(() => setLost(true), LOST_MS);
    return () => {
      clearTimeout(timer);
      setLost(false);
    };
  }, [isUnexplained]);

  return readSubagentCall({ payload, taskId, task, isLost, now });
}
