/**
 * Carries a message to a finished reply. `orchestration/handleUserMessage.ts` waits for the chat's turn, adds
 * the message and an empty reply, and gives them to the chat's run (`workflow/`), which has the coding agent
 * go on until its plan is done. A turn belongs to whoever holds its token: a stop takes the token away, and
 * whatever still runs then changes nothing more.
 *
 * `runner/createLoop.ts` sends the turn's requests. When one fails or breaks off, the recoveries listed there
 * try in their order. `stream/` writes what comes into the reply, block by block; only what changed is made
 * anew, so a word costs the same in a long chat as in a short one.
 */

export { registerAgents } from "./agents/agentRegistry";
export { engineForChat, engineForContext } from "./forRoomsBelow";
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
export { stripThinkTags } from "./reply/stripThinkTags";
export { buildResponseContent, subagentAssistantId } from "./reply/subagentReply";
export { toolCallIdOf } from "./reply/toolCallIds";
export type { WorkflowEvents } from "./workflow/events";
export { orchestratorEngine } from "./workflow/orchestratorEngine";
