/*
 * Links the workflow events of the engine to the chat store. The listeners are never removed, so
 * call it once per window.
 */
import { chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { orchestratorEngine } from "../../engine";

/** A run that ends or waits for the user ends its chat's turn. */
export function endTurnsWithRuns(): void {
  // `extra` is given only for failures. Without it the third argument is undefined, and no error
  // is set.
  const end = (sessionId: string, turnToken: string | undefined, extra?: { lastErrorMessage: string }) =>
    chatStore.getState().endTurn(sessionId, turnToken ?? null, extra && { hasError: true, ...extra });

  for (const name of ["workflow_paused", "workflow_completed", "workflow_cancelled"] as const)
    orchestratorEngine.on(name, ({ sessionId, turnToken }) => end(sessionId, turnToken));

  orchestratorEngine.on("workflow_failed", ({ sessionId, turnToken, error }) => {
    logger.error(LogCategory.CHAT, `[initStores] Workflow failed for session ${sessionId}: ${error}`);
    // An error message the chat already has wins over the one from the event; an empty one doesn't
    // count.
    const known = chatStore.getState().getChatStateBySession(sessionId)?.lastErrorMessage;
    end(sessionId, turnToken, { lastErrorMessage: known || error });
  });
}
