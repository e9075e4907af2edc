/** What the latest check of a provider's key told. */
export interface ApiKeyValidationState {
  /** "idle": not checked, or checked without a verdict */
  status: "idle" | "loading" | "valid" | "invalid";
  /** the failure, or the hint that an idle state shows instead */
  message?: string;
  /** marks an idle state that carries a hint */
  severity?: "info";
  /** the provider's own words behind the hint */
  detail?: string;
  /** the provider couldn't be asked; the key counts as good unless it was refused before */
  isOutage?: true;
  /** the key that was checked; never stored */
  lastValidatedKey?: string;
}

/** Whether work may begin with the key: it was found good, or couldn't be checked. */
export const countsAsGood = (state: ApiKeyValidationState | undefined): boolean =>
  state?.status === "valid" || (state?.status !== "invalid" && state?.isOutage === true);

/** By provider id. */
export type KeyValidationStates = Record<string, ApiKeyValidationState>;
