interface RunEvent {
  runId: string;
  sessionId: string;
}
interface TurnEvent extends RunEvent {
  turnToken?: string;
}

export interface WorkflowEvents {
  workflow_started: RunEvent;
  phase_changed: RunEvent & { phase: string };
  /** the usual end of a turn, after which the run waits for the user's next message */
  workflow_paused: TurnEvent & { userPrompt: string };
  workflow_completed: TurnEvent & { result: unknown };
  workflow_failed: TurnEvent & { error: string };
  workflow_cancelled: TurnEvent;
}
