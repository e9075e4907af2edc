/*
 * Describes, as types only, the requests about signing in, accounts and billing. `AccountRequests`
 * maps the name of each request to a signature: its parameters are what is sent, its return type
 * what is answered. Most requests that change who is signed in answer with an `AuthResult`, the
 * state after the change.
 */
import type { WorkUnderWay } from "./application";

export interface AuthResult {
  /** "authenticated" when a user is signed in */
  state: string;
  signInSkipped?: boolean;
  email?: string;
  name?: string;
  providerId?: string;
  hasBilling?: boolean;
  unlimitedTier?: string | null;
  plan?: string | null;
}

export interface AuthAccount {
  id: string;
  email: string;
  name?: string | null;
  isActive: boolean;
  needsReauth?: boolean;
  plan?: string | null;
}

/**
 * Told apart from an `AuthResult` by `ok`, which that type lacks. Code and message are both
 * optional, so a caller needs a text of its own for when they are absent.
 */
interface AuthRefusal {
  ok: false;
  error?: { code?: string; message?: string };
}

export type RestartCheck =
  | "active"
  | "relaunching"
  | {
      /**
       * The work under way together with the count of unsaved files. `auth:setSignInSkipped` takes
       * such a count, and `confirmed`, in its options.
       */
      needsConfirmation: WorkUnderWay & { unsavedFiles: number };
    };

export interface AccountRequests {
  "auth:check"(): AuthResult;
  "auth:login"(providerId: string): AuthResult;
  "auth:loginWithCredentials"(credentials: {
    email: string;
    password: string;
  }): AuthResult | { needsVerification: true; email: string } | AuthRefusal;
  "auth:signUp"(account: { email: string; password: string; name?: string }): { message: string };
  "auth:forgotPassword"(account: { email: string }): { message: string };
  "auth:resendVerification"(account: { email: string }): { message: string };
  "auth:cancel"(): void;
  "auth:signOut"(): AuthResult;
  "auth:setSignInSkipped"(
    skipped: boolean,
    options?: { confirmed?: boolean; unsavedFiles?: number },
  ): RestartCheck;
  "auth:listAccounts"(): AuthAccount[];
  "auth:switchAccount"(accountId: string): AuthResult;
  "auth:removeAccount"(accountId: string): AuthResult | null;
  "auth:refreshBilling"(): { hasBilling: boolean; unlimitedTier: string | null; plan: string | null };
  "auth:openBillingPortal"(): void;
  "auth:getProviders"(): { id: string; name: string; enabled: boolean }[];
  "auth:getVantreApiKey"(): string | null;
}
