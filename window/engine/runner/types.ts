import type { LLMRequestPayload, ModelPreset, ProviderMessage } from "../../../contract";
import type { LLMResult } from "../../context";
import type { TurnContext } from "../agents/types";
import type { BaseStreamProcessor } from "../stream/baseStreamProcessor";
import type { StreamProcessorContext } from "../stream/types";

export interface LoopConfig {
  /** the beginning of the log lines and of the requests' ids */
  name: string;
  promptBuilder(request: LoopRequest): Promise<ProviderMessage[]>;
  getModelPreset(): ModelPreset | null;
  projectDir: string;
  /** whether to send only one request, without retries */
  isSingleRequest?: boolean;
  /** creates the processor that writes the reply, by default the one for an agent's work */
  createProcessor?(context: StreamProcessorContext): BaseStreamProcessor;
  /** returns the text that the reply shows for an error */
  explainFailure?(text: string): string;
}

export interface LoopRequest {
  sessionId: string;
  /** the id of the empty reply that the turn writes */
  messageId: string;
  additionalContext: TurnContext;
  /** passed to the host unchanged */
  toolContext?: LLMRequestPayload["toolContext"];
  benchmarkMode?: boolean;
  /** whether the model may create a task graph */
  mayPlan?: boolean;
  disableTools?: boolean;
}

export interface LoopResult {
  requestId: string;
  messageId: string;
  /** the result of the last request */
  response: LLMResult;
}
