import type { ComponentType } from "react";
import { createNeeds } from "../core";

export interface ImageCarouselProps {
  images: readonly string[];
  startIndex: number;
  /** whether it handles Escape and the arrow keys */
  isActive: boolean;
  onClose(): void;
}

export interface TranscriptNeeds {
  /** From the composer: the input area below a chat. It finds its chat with `useChatId`. */
  ChatInput: ComponentType;
  /** what a chat without messages shows */
  EmptyChatView: ComponentType;
  ImageCarousel: ComponentType<ImageCarouselProps>;
  ResumeBanner: ComponentType;
  FeatureAnnouncementBanner: ComponentType;
  /** From the task graphs: what a chat with a plan shows besides its messages. */
  ParentTaskPill: ComponentType<{ sessionId: string }>;
  MissionControl: ComponentType<{ sessionId: string }>;
  DAGPlanCard: ComponentType<{ sessionId: string }>;
  /** From the workspace: whether the chat's tab is marked because a turn ended while the chat wasn't shown. */
  hasTabStatus(chatId: string): boolean;
  /** From the voice companion. */
  VantreChatCornerLogo: ComponentType;
}

export const { needs, connect: connectTranscript } = createNeeds<TranscriptNeeds>("transcript");
