import type { LLMRequestPayload, ModelPreset, ProviderMessage } from "../../../contract";
import type { LLMResult } from "../../context";
import type { TurnContext } from "../agents/types";
import type { BaseStreamProcessor } from "../stream/baseStreamProcessor";
import type { StreamProcessorContext } from "../stream/types";

export interface LoopConfig {
  /** begins each line in the log and the requests' ids */
  name: string;
  promptBuilder(request: LoopRequest): Promise<ProviderMessage[]>;
  getModelPreset(): ModelPreset | null;
  projectDir: string;
  /** a failure ends the turn, and an answer is taken as it is */
  isSingleRequest?: boolean;
  /** writes the reply in place of the one that shows an agent's work */
  createProcessor?(context: StreamProcessorContext): BaseStreamProcessor;
  /** what the reply says of a failure, in place of the failure's own text */
  explainFailure?(text: string): string;
}

export interface LoopRequest {
  sessionId: string;
  /** the empty reply that the turn writes */
  messageId: string;
  additionalContext: TurnContext;
  /** goes to the host as it is */
  toolContext?: LLMRequestPayload["toolContext"];
  benchmarkMode?: boolean;
  /** the model may make a task graph */
  mayPlan?: boolean;
  disableTools?: boolean;
}

export interface LoopResult {
  requestId: string;
  messageId: string;
  /** of the last request */
  response: LLMResult;
}
