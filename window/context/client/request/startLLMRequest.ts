/*
 * Checks a request's input, opens its stream and hands the payload to the host. The stream exists
 * before anything is sent, and both use the same id. If building or sending the payload fails, the
 * stream is disposed of and the caller gets the exception. Otherwise the caller gets the stream's
 * handle.
 */
import type { LLMRequestPayload, ProviderMessage } from "../../../../contract";
import { LogCategory, LogLevel, logger, stripApiKey, useGlobalStore } from "../../../core";
import { isSkillSearchMode } from "../../../extensions";
import { needs } from "../../needs";
import { buildRequestLLMExtras } from "./requestExtras";
import { splitPrompt } from "./splitPrompt";
import { standInFor } from "./standInFor";
import { createStream } from "./stream";
import type { LLMRequestOptions, LLMStreamHandle } from "./types";

/**
 * Sends a request to a model. All requests of the window go through here. The host calls the model, runs its tool
 * calls and calls it again, all within the same request.
 */
export async function startLLMRequest(options: LLMRequestOptions): Promise<LLMStreamHandle> {
  // Given messages win over a prompt. An empty prompt stays an empty string and is refused below
  // like a missing one.
  const { modelPreset, prompt, messages = prompt && splitPrompt(prompt), abortSignal } = options;
  if (!modelPreset) throw new Error("Model preset is null");
  if (!messages) throw new Error("Either prompt or messages must be provided");
  const id = options.requestId ?? crypto.randomUUID();
  const stream = createStream({ ...options, id, modelPreset, messages });
  try {
    // A request stopped before sending doesn't reject. It returns a handle whose stream has
    // already ended with this error.
    if (abortSignal?.aborted) stream.complete({ code: "ABORTED" });
    else await send(buildPayload(id, messages, { ...options, modelPreset }));
  } catch (error) {
    logger.error(LogCategory.CHAT, "Error sending LLM request: {}", String(error));
    stream.dispose();
    throw error;
  }
  return stream.handle;
}

function buildPayload(
  id: string,
  messages: ProviderMessage[],
  options: LLMRequestOptions & Pick<LLMRequestPayload, "modelPreset">,
): LLMRequestPayload {
  const settings = useGlobalStore.getState();
  const extras = buildRequestLLMExtras(settings, options.modelPreset, { withApiKeys: true });
  const { modelPreset } = extras;
  const standIn = standInFor(options);
  if (!modelPreset.max_tokens)
    logger.warn(
      LogCategory.CHAT,
      `Chat-turn preset for ${modelPreset.model} has no max_tokens — overflow protection is disarmed for this request`,
    );
  // An option that isn't named here, such as abortSignal, doesn't reach the host. DAG tools stay
  // off unless the caller passes false for disableDAGTools.
  return {
    id,
    messages,
    projectDir: options.projectDir,
    toolContext: options.toolContext,
    chatId: options.chatId,
    assistantMsgId: options.assistantMsgId,
    preparationToken: options.preparationToken,
    benchmarkMode: options.benchmarkMode,
    disableTools: options.disableTools,
    disableDAGTools: options.disableDAGTools ?? true,
    utilityRequest: options.utilityRequest,
    fileEditingAllowed: options.fileEditingAllowed,
    permissionMode: options.permissionMode,
    studioBrief: options.studioBrief,
    skillSearch: isSkillSearchMode(),
    subagentMaxTurnsEnabled: settings.subagentMaxTurnsEnabled,
    subagentMaxTurns: settings.subagentMaxTurns,
    ...extras,
    ...(standIn && {
      standInPreset: buildRequestLLMExtras(settings, standIn, { withApiKeys: true }).modelPreset,
    }),
  };
}

async function send(payload: LLMRequestPayload): Promise<void> {
  const { id, modelPreset, messages } = payload;
  // Comes first, because an exception from here must keep the request from reaching the host.
  needs.prepareLocalEngine(modelPreset);
  // The key is taken out for the log only. The payload sent below still has it.
  logger.info(LogCategory.CHAT, "LLM request {} to {}: {}", id, modelPreset.model, stripApiKey(modelPreset));
  if (logger.isEnabled(LogLevel.DEBUG, LogCategory.CHAT))
    logger.debug(LogCategory.CHAT, "LLM request {} sends {}", id, messages);
  await window.hostAPI.requestLLM(payload);
}
