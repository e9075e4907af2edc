import type { ContextNeeds } from "../context";
import type { TranscriptNeeds } from "../transcript";
import { FeatureAnnouncementBanner } from "./banners/announcements/FeatureAnnouncementBanner";
import { ResumeBanner } from "./banners/resume/ResumeBanner";
import { ImageCarousel } from "./carousel/ImageCarousel";
import { ChatInput } from "./chatInput/ChatInput";
import { abortSessionWorkflow } from "./stop/abortSessionWorkflow";
import { EmptyChatView } from "./suggestions/EmptyChatView";

/** For `connectContext`. */
export const composerForContext = { abortSessionWorkflow } satisfies Partial<ContextNeeds>;

/** For `connectTranscript`. */
export const composerForTranscript = {
  ChatInput,
  EmptyChatView,
  ImageCarousel,
  ResumeBanner,
  FeatureAnnouncementBanner,
} satisfies Partial<TranscriptNeeds>;
