import type { AuthAccount, AuthResult, RestartCheck } from "../../../contract";

type AuthStage = "loading" | "authenticated" | "skipped" | "needsVerification" | "unauthenticated";

/** The work that a restart of the application would end. */
export type RestartWork = Extract<RestartCheck, object>["needsConfirmation"];

export interface AuthState {
  authState: AuthStage;
  email: string | null;
  name: string | null;
  /** the identity provider that the account signed in with */
  providerId: string | null;
  /** the hosted model service may be used */
  hasBilling: boolean;
  /** "SMALL", "MEDIUM", "LARGE" or "XLARGE" */
  unlimitedTier: string | null;
  plan: string | null;
  /** what is offered for signing in */
  providers: { id: string; name: string; enabled: boolean }[];
  accounts: AuthAccount[];
  isSwitchingAccount: boolean;
  /** the sign-in screens are shown to add a further account */
  isAddingAccount: boolean;
  isLoggingIn: boolean;
  /** the provider of the sign-in under way; "credentials" for e-mail and password */
  activeProvider: string | null;
  isRefreshingBilling: boolean;
  /** the text to show for the last failure */
  error: string | null;
  /** waits for the user to confirm that this work may end */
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

/** What the host's answer makes of the state. */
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
