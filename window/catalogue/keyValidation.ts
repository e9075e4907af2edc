/** The result of the latest check of a provider's key. */
export interface ApiKeyValidationState {
  /** "idle": not checked, or checked without a verdict */
  status: "idle" | "loading" | "valid" | "invalid";
  /** the error, or the hint shown for an idle state */
  message?: string;
  /** set for an idle state with a hint */
  severity?: "info";
  /** the provider's original message behind the hint */
  detail?: string;
  /** the provider couldn't be reached; the key counts as good unless it was refused before */
  isOutage?: true;
  /** the key that was checked; never stored */
  lastValidatedKey?: string;
}

/** Whether the key can be used: it's valid, or couldn't be checked because of an outage. */
export const countsAsGood = (state: ApiKeyValidationState | undefined): boolean =>
  state?.status === "valid" || (state?.status !== "invalid" && state?.isOutage === true);

/** The states, by provider id. */
export type KeyValidationStates = Record<string, ApiKeyValidationState>;
