export {
  ChatIdProvider,
  SubagentTabContext,
  SubagentTabContext as ReadOnlyTranscriptContext,
  useChatId,
  useIsActivePane,
} from "./chatContext/chatId";
export {
  useSessionInputSelector,
  useSessionIsGeneratingSelector,
  useSessionMessagesSelector,
  useSessionPermissionModeSelector,
} from "./chatContext/chatSelectors";
export { ChatSessionContainer } from "./chatView/ChatSessionContainer";
export { ChatUI } from "./chatView/ChatUI";
export { CodeBlockBody, type CodeBlockBodyProps, OffersRunContext } from "./codeBlock/CodeBlockBody";
export { followAgents } from "./followAgents";
export * from "./format/amounts";
export * from "./format/durations";
export { classifyMarkdownLink, type LinkTarget, linkTargetUrl } from "./links/classifyMarkdownLink";
export { MarkdownContent } from "./markdown/MarkdownContent";
export {
  MarkdownTextSegment,
  type MarkdownTextSegmentProps,
  type TextSegment,
} from "./markdown/MarkdownTextSegment";
export { normalizeReasoningIndent } from "./markdown/normalizeReasoningIndent";
export { getMediaPreviewUrl, isSafeMediaRef } from "./media/mediaPreviewUrl";
export { CodeRefPill } from "./mentions/CodeRefPill";
export * from "./mentions/commitRefs";
export * from "./mentions/fileMentionContext";
export { MentionPill, type MentionPillProps } from "./mentions/MentionPill";
export * from "./mentions/mentionTokens";
export { type OpenedPath, openPathFromPill } from "./mentions/openPathFromPill";
export { PathPill } from "./mentions/PathPill";
export { type DetectedPath, findPathsInText, isKnownSourceFileName } from "./mentions/pathsInText";
export { renderTextWithPills, renderUserBubbleText } from "./mentions/renderTextWithPills";
export * from "./mentions/tokenTexts";
export { ChatMessages } from "./messageList/ChatMessages";
export { chatScrollMemory, type ScrollPlace } from "./messageList/chatScrollMemory";
export {
  connectTranscript,
  type ImageCarouselProps,
  type TranscriptNeeds,
} from "./needs";
export { usePermissionStore } from "./permissions/permissionStore";
export { QuestionDialog, type QuestionDialogProps } from "./questions/QuestionDialog";
export { useQuestionDraftStore } from "./questions/questionDraftStore";
export { useQuestionHostStore } from "./questions/questionHostStore";
export { useErrorReportStore } from "./reports/errorReportStore";
export { RevealFrontierProvider, RevealGate } from "./reveal/revealFrontier";
export { REVEAL_SKIP_EVENT, streamingRevealTracker, useIsRevealing } from "./reveal/streamingRevealTracker";
export { useStreamingReveal } from "./reveal/useStreamingReveal";
export { transcriptForEngine } from "./servicesBelow";
export { formatRateLimitNotice, splitRateLimitWait } from "./status/waits";
export { locateSubagentCall } from "./subagents/locateSubagentCall";
export { SubagentPermissionPrompt } from "./subagents/SubagentPermissionPrompt";
export { SubagentStepFeed } from "./subagents/SubagentStepFeed";
export { SubagentTabBanner } from "./subagents/SubagentTabBanner";
export { useSubagentLiveStore } from "./subagents/subagentLiveStore";
export { useSubagentPermissionStore } from "./subagents/subagentPermissionStore";
export type { EscalationBrief } from "./userMessage/escalationBrief";
