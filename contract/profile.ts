/** What the program has learnt about its user. */

type FactSource = "onboarding" | "probe" | "settings";

export interface ProfileFact {
  key: string;
  value: unknown;
  userConfirmed: boolean;
  source: FactSource;
  /** missing for a fact that holds in every project */
  projectRoot?: string;
  updatedAt: number;
}

export const WORK_STYLE_AXES = {
  tone: ["casual", "neutral", "formal"],
  tempo: ["terse", "balanced", "detailed"],
  rhythm: ["night_owl", "flexible", "day_worker"],
  risk_appetite: ["bold", "balanced", "careful"],
  decision_style: ["explore", "balanced", "decide_fast"],
  context_appetite: ["just_do", "balanced", "explain"],
  feedback_delivery: ["blunt", "balanced", "softened"],
  iteration_style: ["mvp", "balanced", "perfectionist"],
} as const;
export type WorkStyleAxis = keyof typeof WORK_STYLE_AXES;
export type WorkStyle = {
  [Axis in WorkStyleAxis]?: {
    axis: WorkStyleAxis;
    value: string;
    confidence: number;
    userConfirmed: boolean;
  };
};

/**
 * The setting with the time at which the user's profile was last deleted. A window that was closed at that time still
 * has to delete its copies.
 */
export const FORGOTTEN_AT = "profileForgottenAt";

export const COMPANION_NAME_SLOT = "preference.companion_name";
export const OUTCOME_SLOT = "current_focus.outcome";
export const SPECIFICS_SLOT = "current_focus.project_specifics";

/** The facts that the onboarding may store, with the values that it offers. A slot without values takes free text. */
export const ONBOARDING_SLOTS: Readonly<Record<string, readonly string[]>> = {
  [OUTCOME_SLOT]: [],
  "current_focus.context": ["work", "hobby", "school", "mixed"],
  "current_focus.starting_state": ["blank_slate", "existing_codebase", "rough_sketch", "other_files"],
  "current_focus.audience": ["myself", "small_group", "external_judges", "production"],
  "current_focus.driving_preference": ["i_lead", "pair", "you_drive"],
  [SPECIFICS_SLOT]: [],
  "work_style.tempo": WORK_STYLE_AXES.tempo,
  "work_style.context_appetite": WORK_STYLE_AXES.context_appetite,
  "work_style.decision_style": WORK_STYLE_AXES.decision_style,
  "work_style.risk_appetite": WORK_STYLE_AXES.risk_appetite,
  "work_style.tone": WORK_STYLE_AXES.tone,
  "work_style.rhythm": WORK_STYLE_AXES.rhythm,
  "work_style.feedback_delivery": WORK_STYLE_AXES.feedback_delivery,
  [COMPANION_NAME_SLOT]: [],
  "identity.name": [],
};

export type FilledSlots = Record<string, { value: unknown; userConfirmed: boolean }>;

export interface FocusFacts {
  outcome: string | null;
  context: string | null;
  tempo: string | null;
  specifics: Record<string, string>;
  /** the other slots, by the part of their name after the dot */
  slots: Record<string, string>;
}

/** Everything outside `unconfirmed` was confirmed by the user. */
export interface OnboardingFacts extends FocusFacts {
  companionName?: string;
  unconfirmed?: FocusFacts;
}

export type ProbeLane = "web" | "local";
export type ProbeStageKey = "scrape" | "search" | "scan" | "distill";
export type ProbeStatus = "pending" | "running" | "done" | "failed" | "skipped";

export interface ProbeSnapshot {
  name?: string;
  role?: string;
  company?: string;
  degree?: string;
  field?: string;
  institution?: string;
  projectCount?: number;
  topProjects?: string[];
  topicCount?: number;
  /** titles of pages that name the user, or somebody with the same name */
  topics?: string[];
  stack?: string[];
}

export type ProbeProgress =
  | { stage: "starting" | "complete" }
  | {
      stage: "lane_stage";
      lane: ProbeLane;
      stageKey: ProbeStageKey;
      status: ProbeStatus;
      elapsedMs: number;
      snapshot?: ProbeSnapshot;
    }
  | { stage: "lane_ready"; lane: ProbeLane; reason: ProbeStatus };

const DEFAULT_COMPANION_NAME = "Vtr";
// biome-ignore lint/suspicious/noControlCharactersInRegex: such a value isn't a name
const CONTROL_CHARACTERS = /[\u0000-\u001f\u007f]/;

export function normalizeCompanionName(value: unknown): string | null {
  if (typeof value !== "string" || CONTROL_CHARACTERS.test(value)) return null;
  const name = value.replace(/\s+/g, " ").trim();
  return name && name.length <= 40 ? name : null;
}

export const companionNameOrDefault = (value: unknown): string =>
  normalizeCompanionName(value) ?? DEFAULT_COMPANION_NAME;

export const firstValidCompanionName = (values: unknown[]): string | null =>
  values.map(normalizeCompanionName).find(Boolean) ?? null;

/**
 * Cleans a text that a model wrote for the user to send, so that the user sees all of it. Removes long gaps, invisible
 * characters that a model could read, and marks that reverse the writing direction.
 */
export const inPlainSight = (text: string): string =>
  text
    .replace(/[\u202a-\u202e\u2066-\u2069\u{e0000}-\u{e007f}]/gu, "")
    .replace(/(?:[^\S\n]*\n){3,}/g, "\n\n");
