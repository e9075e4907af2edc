/**
 * Runs a turn, from the user's message to the finished reply. `orchestration/handleUserMessage.ts` waits for the
 * chat's turn and adds the message and an empty reply. The chat's run (`workflow/`) then lets the coding agent
 * continue until its plan is done. Each turn has a token. A stop removes the token from the chat, and work that is
 * still running for that turn changes nothing more.
 *
 * `runner/createLoop.ts` sends the turn's requests, and sends a failed one again where that can help. `stream/`
 * writes the answer into the reply, block by block. Only changed blocks are rebuilt, so a word takes no longer in a
 * long chat than in a short one.
 */

export { registerAgents } from "./agents/agentRegistry";
export { engineForChat } from "./forRoomsBelow";
export { connectEngine, type EngineNeeds } from "./needs";
export { orchestrationService } from "./orchestration/orchestrationService";
export { planTabHeaderAction } from "./outside/BuildPlanButton";
export { deliverUserMessage } from "./outside/deliverUserMessage";
export { executeMainPrompt } from "./outside/executeMainPrompt";
export { type FileViewMode, getFileViewMode, setFileViewMode } from "./outside/fileViewModes";
export { buildAgenticSystemPrompt } from "./prompts/buildAgenticSystemPrompt";
export { forgetCompanionName } from "./prompts/companionName";
export { expandPrompt, type InvokedCommand, readPrompt } from "./prompts/expandPrompt";
export { buildProjectInstructionsSection } from "./prompts/projectInstructions";
export { SendRefusal } from "./prompts/stageSkills";
export { isStudioPromptKey, systemPromptKeyFor } from "./prompts/systemPromptKeyFor";
export { PhoneChatOfferBanner } from "./remote/PhoneChatOfferBanner";
export { RemoteTurnPanel } from "./remote/RemoteTurnPanel";
export { subscribeRemoteSessionMirror } from "./remote/subscribeRemoteSessionMirror";
export { watchRemoteSession } from "./remote/watchRemoteSession";
export { applyToolOutputToMessage } from "./reply/applyToolOutputToMessage";
export { askUserAnswersJson } from "./reply/askUserAnswersJson";
export { holdsCommands, isCommandLanguage } from "./reply/commandBlocks";
export {
  classifySegmentFolding,
  isCommandOutcome,
  isFoldBoundaryTool,
  type SegmentFolding,
} from "./reply/segmentFolding";
export { buildResponseContent, subagentAssistantId } from "./reply/subagentReply";
export { toolCallIdOf } from "./reply/toolCallIds";
export type { WorkflowEvents } from "./workflow/events";
export { orchestratorEngine } from "./workflow/orchestratorEngine";
