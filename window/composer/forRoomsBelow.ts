/*
 * Bundles parts of the composer into two objects, one for the context folder and one for the
 * transcript. The imports from those folders are types only, so they add no dependency at run
 * time.
 */
import type { ContextNeeds } from "../context";
import type { TranscriptNeeds } from "../transcript";
import { FeatureAnnouncementBanner } from "./banners/announcements/FeatureAnnouncementBanner";
import { ResumeBanner } from "./banners/resume/ResumeBanner";
import { ImageCarousel } from "./carousel/ImageCarousel";
import { ChatInput } from "./chatInput/ChatInput";
import { abortSessionWorkflow } from "./stop/abortSessionWorkflow";
import { EmptyChatView } from "./suggestions/EmptyChatView";

/** Functions for folders that can't import this one. `window/shell/connect.ts` passes them on. */

export const composerForContext = { abortSessionWorkflow } satisfies Partial<ContextNeeds>;

/**
 * `satisfies` checks each entry against the needs but keeps its exact type. `Partial` allows needs
 * that aren't listed here.
 */
export const composerForTranscript = {
  ChatInput,
  EmptyChatView,
  ImageCarousel,
  ResumeBanner,
  FeatureAnnouncementBanner,
} satisfies Partial<TranscriptNeeds>;
