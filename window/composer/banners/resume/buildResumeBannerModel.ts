/*
 * Turns the state of a chat into what the banner shows: text keys, a test id and a key for
 * dismissing. States without a next step give null, and so no banner. The state itself is passed
 * on in the model, because the action needs its links and commands.
 */
import type { TextKey } from "../../../i18n";
import type { ResumeState } from "./deriveResumeState";

/**
 * A kind added to ResumeState counts as an offer unless it is excluded here and in the first check
 * of buildResumeBannerModel. TEXTS then fails to compile until it has texts for it.
 */
export type ResumeOffer = Exclude<ResumeState, { kind: "idle" | "generating" | "done" }>;

export interface ResumeBannerModel {
  state: ResumeOffer;
  /** identifies this offer, so that dismissing it doesn't hide others */
  dismissKey: string;
  labelKey: TextKey;
  actionLabelKey: TextKey;
  /**
   * The kind with hyphens: "ready_to_review" gives "resume-banner-action-ready-to-review".
   */
  actionTestId: string;
}

const TEXTS: Record<ResumeOffer["kind"], [labelKey: TextKey, actionLabelKey: TextKey]> = {
  awaiting_plan_approval: [
    "chat:resumeBanner.awaitingPlanApproval.label",
    "chat:resumeBanner.awaitingPlanApproval.action",
  ],
  ready_to_implement: [
    "chat:resumeBanner.readyToImplement.label",
    "chat:resumeBanner.readyToImplement.action",
  ],
  implementation_paused: ["chat:resumeBanner.implementationPaused.label", "common:buttons.resume"],
  ready_to_review: ["chat:resumeBanner.readyToReview.label", "chat:resumeBanner.readyToReview.action"],
};

export function buildResumeBannerModel(state: ResumeState): ResumeBannerModel | null {
  if (state.kind === "idle" || state.kind === "generating" || state.kind === "done") return null;
  const [labelKey, actionLabelKey] = TEXTS[state.kind];
  return {
    state,
    dismissKey: `${state.kind}:${subjectOf(state)}`,
    labelKey,
    actionLabelKey,
    actionTestId: `resume-banner-action-${state.kind.replaceAll("_", "-")}`,
  };
}

function subjectOf(state: ResumeOffer): string {
  if (state.kind === "ready_to_review") return state.prUrl;
  // Includes the attempt, so that a dismissed interruption "m2:m3" doesn't hide the next one,
  // "m2:m5".
  if (state.kind === "implementation_paused")
    return `${state.implementMessageId ?? "none"}:${state.implementAttemptId ?? "none"}`;
  // The same plan may be known with or without a final slash, and both must give one key.
  return state.planUrl.replace(/\/$/, "");
}
