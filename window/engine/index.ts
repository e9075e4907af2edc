export type { Agent, AgentContext, AgentResult, PromptSettings } from "./agents/types";
export { connectEngine, type EngineNeeds, type QuestionDialogProps } from "./needs";
export type {
  ContinueOptions,
  InlineSkillActivation,
  OrchestrationService,
  TurnAdmission,
  UserTurnRequest,
} from "./orchestration/types";
export * from "./unbuilt";
export type { WorkflowEventName, WorkflowEvents } from "./workflow/events";
