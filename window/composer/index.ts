export { mimeTypeFromFileName } from "./attachments/attachmentKind";
export { attachFileWithPendingChip } from "./attachments/pendingUploads";
export { useFeatureAnnouncementStore } from "./banners/announcements/featureAnnouncementStore";
export {
  FEATURE_ANNOUNCEMENTS,
  type FeatureAnnouncement,
} from "./banners/announcements/featureAnnouncements";
export { ChatInput } from "./chatInput/ChatInput";
export { type ComposerNeeds, connectComposer } from "./needs";
export { keepQueuedMessages } from "./send/keepQueuedMessages";
export { composerForContext, composerForTranscript } from "./servicesBelow";
export { abortSessionWorkflow, type StopOptions } from "./stop/abortSessionWorkflow";
export { StudioComposerModeTrack } from "./studioMode/StudioComposerModeTrack";
export { isActiveProviderLocal } from "./suggestions/isActiveProviderLocal";
export { usePromptSuggestionStore } from "./suggestions/promptSuggestionStore";
export { getCachedFileSummaries } from "./tokens/fileSummaries";
export { VoiceWaveform, type VoiceWaveformProps } from "./voice/VoiceWaveform";
