import type { AuthAccount, AuthResult, RestartCheck } from "../../../contract";

type AuthStage = "loading" | "authenticated" | "skipped" | "needsVerification" | "unauthenticated";

/** The running work that a restart of the application would stop. */
export type RestartWork = Extract<RestartCheck, object>["needsConfirmation"];

export interface AuthState {
  authState: AuthStage;
  email: string | null;
  name: string | null;
  /** the identity provider with which the user signed in */
  providerId: string | null;
  /** whether the hosted models may be used */
  hasBilling: boolean;
  /** "SMALL", "MEDIUM", "LARGE" or "XLARGE" */
  unlimitedTier: string | null;
  plan: string | null;
  /** the ways to sign in */
  providers: { id: string; name: string; enabled: boolean }[];
  accounts: AuthAccount[];
  isSwitchingAccount: boolean;
  /** the sign-in screens are shown to add another account */
  isAddingAccount: boolean;
  isLoggingIn: boolean;
  /** the provider of the current sign-in; "credentials" for email and password */
  activeProvider: string | null;
  isRefreshingBilling: boolean;
  /** the text to show for the last error */
  error: string | null;
  /** a restart that the user still has to confirm, because it would stop this work */
  pendingRestart: { skipped: boolean; work: RestartWork } | null;
}

const SIGNED_OUT = {
  email: null,
  name: null,
  providerId: null,
  hasBilling: false,
  unlimitedTier: null,
  plan: null,
  error: null,
} satisfies Partial<AuthState>;

export const initialAuthState: AuthState = {
  ...SIGNED_OUT,
  authState: "loading",
  providers: [],
  accounts: [],
  isSwitchingAccount: false,
  isAddingAccount: false,
  isLoggingIn: false,
  activeProvider: null,
  isRefreshingBilling: false,
  pendingRestart: null,
};

export const skippedState = (): Partial<AuthState> => ({ ...SIGNED_OUT, authState: "skipped" });

/** The state that follows from the host's result. */
export function readAuthResult(result: AuthResult): Partial<AuthState> {
  if (result.state !== "authenticated")
    return { ...SIGNED_OUT, authState: result.signInSkipped === true ? "skipped" : "unauthenticated" };
  return {
    authState: "authenticated",
    isAddingAccount: false,
    email: result.email || null,
    name: result.name || null,
    providerId: result.providerId || null,
    hasBilling: result.hasBilling ?? false,
    unlimitedTier: result.unlimitedTier ?? null,
    plan: result.plan ?? null,
    error: null,
  };
}
