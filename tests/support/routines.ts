/*
 * Creates routines through a client, runs them and waits for their ends. Requests answer either a
 * value or an error, and each helper unwraps that, so a refused request fails the test at once
 * with the host's message.
 */
import type { OrError, RoutineInput, RoutineRun } from "../../contract";
import type { SocketClient } from "./socketClient";

/**
 * Goes by the presence of the `error` key, not by its value.
 */
export function accepted<Answer extends object>(answer: OrError<Answer>): Answer {
  if ("error" in answer) throw new Error(answer.error);
  return answer;
}

/** A routine that comes due only on a leap day. */
export const routineInput = (fields: Partial<RoutineInput> = {}): RoutineInput => ({
  name: "Digest",
  description: null,
  instructions: "Write the digest.",
  runsIn: "renderer",
  modelPreset: null,
  targetProject: null,
  targetBranch: null,
  useWorktree: false,
  permissionMode: "all",
  notificationsJson: null,
  behaviorJson: null,
  triggers: [{ kind: "custom", cron: "0 0 29 2 *", tz: "UTC" }],
  ...fields,
});

export const addRoutine = async (client: SocketClient, fields: Partial<RoutineInput>): Promise<string> =>
  accepted(await client.request("routines:create", routineInput(fields))).id;

export const runsOf = async (client: SocketClient, routineId: string): Promise<RoutineRun[]> =>
  accepted(await client.request("routines:listRuns", routineId)).runs;

/** The routine's next run to end, once nothing of it is left. */
export const nextEnd = (client: SocketClient, routineId: string): Promise<RoutineRun> =>
  new Promise((resolve) => {
    // Ends of other routines are passed over, and the listener removes itself at the first match.
    const stop = client.on("routines:run-finished", (run) => {
      if (run.routine_id !== routineId) return;
      stop();
      resolve(run);
    });
  });

/**
 * Listens before it asks for the run, as a short run could end before the answer to `runNow` is
 * handled. A run that wasn't started throws its reason instead of waiting for an end.
 */
export async function runToEnd(client: SocketClient, routineId: string): Promise<RoutineRun> {
  const ended = nextEnd(client, routineId);
  const result = accepted(await client.request("routines:runNow", routineId));
  if (!result.started) throw new Error(result.reason);
  return ended;
}
