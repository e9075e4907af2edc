/*
 * Passes a model's edited token limits on to requests that are already running. Each pair of
 * provider and model has its own debounced call in a module-level map, so edits of two models
 * don't hold each other back. When a call fires, it looks up the requests running at that moment,
 * picks those whose preset is the same model and sends the limits to each through the host.
 */
import { isSamePresetIdentity, sanitizeTokenCount, type TokenBudget } from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { type DebouncedCall, debounceLatest } from "../../debounceLatest";
import { logChatDiagnostic } from "../logChatDiagnostic";
import { needs } from "../roomsAbove";

const SETTLE_MS = 400;
const pushes = new Map<string, DebouncedCall<TokenBudget>>();

/** Sends a new token budget to the running requests, once the user has stopped typing. */
export function scheduleBudgetPush(providerId: string, modelId: string, budget: TokenBudget): void {
  const key = `${providerId}:${modelId}`;
  let push = pushes.get(key);
  if (!push) {
    push = debounceLatest((latest) => {
      // Removed before the push, so the next edit starts a fresh call and the map holds only pairs
      // that are still waiting.
      pushes.delete(key);
      pushModelBudgetToLiveRequests(providerId, modelId, latest);
    }, SETTLE_MS);
    pushes.set(key, push);
  }
  push(budget);
}

/** Running requests use the new budget from their next call of the model on. */
function pushModelBudgetToLiveRequests(providerId: string, modelId: string, budget: TokenBudget): void {
  const update = globalThis.window?.hostAPI?.updateModelBudget;
  const max_tokens = sanitizeTokenCount(budget.max_tokens);
  const max_completion_tokens = sanitizeTokenCount(budget.max_completion_tokens);
  // If neither limit is usable after sanitizing, nothing is sent and running requests keep the
  // budget they have.
  if (!update || (max_tokens === undefined && max_completion_tokens === undefined)) return;
  const live = needs.liveModelRequests();
  if (live.length === 0) return;
  const model = { provider_id: providerId, model_id: modelId };
  const matching = live.filter(({ preset }) => isSamePresetIdentity(preset, model));
  logChatDiagnostic(
    `[MODEL-BUDGET] push matched=${matching.length} of ${live.length} active streams provider=${providerId}` +
      ` model=${modelId} max_tokens=${max_tokens} max_completion_tokens=${max_completion_tokens}`,
  );
  // Each update has its own catch, so one failure is logged without keeping the others from being
  // sent.
  for (const { requestId, sessionId } of matching)
    update(requestId, { max_tokens, max_completion_tokens }).catch((error) =>
      logger.warn(
        LogCategory.CHAT,
        "[MODEL-BUDGET] Failed to push budget to live turn {} of {}: {}",
        requestId,
        sessionId,
        String(error),
      ),
    );
}
