/** Models of the hosted service, by size. */
export const MODEL_TIER_IDS = {
  XLARGE: "vantre-xlarge",
  LARGE: "vantre-large",
  MEDIUM: "vantre-medium",
  SMALL: "vantre-small",
} as const;

/** The model that an account's plan starts with. */
const DEFAULT_MODEL_BY_PLAN: Record<string, string> = {
  SMALL: MODEL_TIER_IDS.SMALL,
  MEDIUM: MODEL_TIER_IDS.MEDIUM,
  // The large plan includes the largest model.
  LARGE: MODEL_TIER_IDS.XLARGE,
  XLARGE: MODEL_TIER_IDS.XLARGE,
};

export const defaultModelOfPlan = (plan: string | null | undefined): string =>
  (plan && DEFAULT_MODEL_BY_PLAN[plan]) || MODEL_TIER_IDS.XLARGE;
