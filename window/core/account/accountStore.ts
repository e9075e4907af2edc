/*
 * Holds the user's sign-in state in a zustand store and changes it through calls to the host's
 * `window.authAPI`. A sign-in marks itself as running, awaits the host and merges the answer,
 * which `readAuthResult` turns into state; a failure becomes a text in `error`. Changing between
 * working with and without an account goes through `switchSignInMode`, which can leave a
 * `pendingRestart` for the user to confirm or cancel. After a sign-out, a switch or a removal, the
 * account list is loaded again from the host.
 */
import { create } from "zustand";
import type { AuthResult } from "../../../contract";
import { codeOf, toAuthErrorMessage } from "./authErrors";
import { switchSignInMode } from "./signInMode";
import { type AuthState, initialAuthState, readAuthResult } from "./state";

export interface AuthActions {
  checkAuth(): Promise<void>;
  login(providerId?: string): Promise<void>;
  loginWithCredentials(email: string, password: string): Promise<void>;
  /** these three return a text to show; the form that calls them handles failures */
  signUp(account: { email: string; password: string; name?: string }): Promise<{ message: string }>;
  forgotPassword(email: string): Promise<{ message: string }>;
  resendVerification(email: string): Promise<{ message: string }>;
  cancelLogin(): Promise<void>;
  /** rejects if it failed */
  signOut(): Promise<void>;
  /** continues without an account, perhaps after a restart that the user has to confirm */
  skipSignIn(): Promise<void>;
  requestSignIn(): Promise<void>;
  confirmPendingRestart(): Promise<void>;
  cancelPendingRestart(): void;
  beginAddAccount(): void;
  cancelAddAccount(): Promise<void>;
  refreshAccounts(): Promise<void>;
  switchAccount(accountId: string): Promise<void>;
  removeAccount(accountId: string): Promise<void>;
  refreshBilling(): Promise<void>;
  openBillingPortal(): Promise<void>;
  loadProviders(): Promise<void>;
  clearError(): void;
  setError(error: string): void;
  returnToSignIn(): void;
}

/** The user's account, which the host stores. Without one, everything works except the hosted models. */
export const useAuthStore = create<AuthState & AuthActions>()((set, get) => {
  // `more` is spread last and wins over the host's answer. Logins pass `loginEnded` in it, because
  // `readAuthResult` doesn't touch `isLoggingIn`, which would otherwise stay set.
  const apply = (result: AuthResult, more: Partial<AuthState> = {}): void =>
    set({ ...readAuthResult(result), ...more });
  const loginEnded = { isLoggingIn: false, activeProvider: null } satisfies Partial<AuthState>;
  const mustVerify = (email: string): void =>
    set({ ...loginEnded, authState: "needsVerification", email: email.trim() || null, error: null });

  return {
    ...initialAuthState,

    checkAuth: async () => {
      set({ authState: "loading", error: null });
      try {
        apply(await window.authAPI.check());
      } catch {
        set({ authState: "unauthenticated", error: "Failed to check authentication status" });
      }
    },

    login: async (providerId = "google") => {
      set({ isLoggingIn: true, activeProvider: providerId, error: null });
      try {
        apply(await window.authAPI.login(providerId), loginEnded);
      } catch (failure) {
        set({ ...loginEnded, error: toAuthErrorMessage(failure) });
      }
    },

    loginWithCredentials: async (email, password) => {
      set({ isLoggingIn: true, activeProvider: "credentials", error: null });
      try {
        const answer = await window.authAPI.loginWithCredentials({ email, password });
        // The host may report an unverified address in its answer or by rejecting with a code;
        // both end in `mustVerify`, which clears the login flags and shows no error.
        if ("needsVerification" in answer && answer.needsVerification) mustVerify(answer.email || email);
        else apply(answer as AuthResult, loginEnded);
      } catch (failure) {
        if (codeOf(failure) === "EMAIL_NOT_VERIFIED") mustVerify(email);
        else set({ ...loginEnded, error: toAuthErrorMessage(failure) });
      }
    },

    signUp: async (account) => {
      set({ error: null });
      return window.authAPI.signUp(account);
    },
    forgotPassword: async (email) => {
      set({ error: null });
      return window.authAPI.forgotPassword({ email });
    },
    resendVerification: async (email) => {
      set({ error: null });
      return window.authAPI.resendVerification({ email });
    },

    cancelLogin: async () => {
      await window.authAPI.cancel().catch(() => {});
      set({ ...loginEnded, error: null });
    },

    signOut: async () => {
      try {
        apply(await window.authAPI.signOut());
      } catch (failure) {
        set({ error: "Failed to sign out" });
        // Rethrown for the caller, so after a failure the account list isn't loaded again and the
        // account data stays as it was.
        throw failure;
      }
      await get().refreshAccounts();
    },

    skipSignIn: () => switchSignInMode(set, true),
    requestSignIn: () => switchSignInMode(set, false),
    confirmPendingRestart: async () => {
      const { pendingRestart } = get();
      if (!pendingRestart) return;
      // Cleared before the host is asked, because the host may ask for confirmation again;
      // clearing afterwards would wipe that new request.
      set({ pendingRestart: null });
      await switchSignInMode(set, pendingRestart.skipped, true);
    },
    cancelPendingRestart: () => set({ pendingRestart: null }),

    beginAddAccount: () => set({ authState: "unauthenticated", isAddingAccount: true, error: null }),
    cancelAddAccount: async () => {
      // Has to be reset here: `checkAuth` changes this flag only if the host answers that the user
      // is authenticated.
      set({ isAddingAccount: false });
      await get().checkAuth();
    },

    refreshAccounts: async () => {
      // A failed call leaves the list that was there, whereas an empty list from the host replaces
      // it.
      const accounts = await window.authAPI.listAccounts().catch(() => undefined);
      if (accounts) set({ accounts });
    },

    switchAccount: async (accountId) => {
      // There is no `await` between this check and setting the flag, so a second call can't slip
      // in between.
      if (get().isSwitchingAccount) return;
      set({ isSwitchingAccount: true, error: null });
      try {
        apply(await window.authAPI.switchAccount(accountId));
      } catch (failure) {
        const present = await window.authAPI.check().catch(() => undefined);
        // `error` comes after the spread, since `readAuthResult` sets it to null. If the check
        // failed too, `present` is undefined, the spread adds nothing and the account data stays
        // as it was.
        set({ ...(present && readAuthResult(present)), error: toAuthErrorMessage(failure) });
      }
      set({ isSwitchingAccount: false });
      await get().refreshAccounts();
    },

    removeAccount: async (accountId) => {
      try {
        const result = await window.authAPI.removeAccount(accountId);
        // Without a result the present account stays, and just the list is loaded again.
        if (result) apply(result);
      } catch {
        set({ error: "Failed to remove account" });
      }
      await get().refreshAccounts();
    },

    refreshBilling: async () => {
      set({ isRefreshingBilling: true, error: null });
      try {
        const { hasBilling, unlimitedTier, plan } = await window.authAPI.refreshBilling();
        set({
          hasBilling,
          unlimitedTier: unlimitedTier ?? null,
          plan: plan ?? null,
          isRefreshingBilling: false,
        });
      } catch {
        set({ isRefreshingBilling: false, error: "Failed to refresh billing status" });
      }
    },

    openBillingPortal: () =>
      window.authAPI.openBillingPortal().catch(() => set({ error: "Failed to open billing portal" })),

    loadProviders: async () => {
      const offered = await window.authAPI.getProviders().catch(() => undefined);
      // The fallback stands in for a failed or absent answer; an empty array from the host is kept
      // as it is.
      set({ providers: offered ?? [{ id: "google", name: "Google", enabled: true }] });
    },

    clearError: () => set({ error: null }),
    setError: (error) => set({ error }),
    returnToSignIn: () => set({ authState: "unauthenticated", error: null }),
  };
});

/**
 * Selects a boolean, so a component renders again when this answer changes, not on every change of
 * the store.
 */
export const useIsSignInSkipped = (): boolean => useAuthStore((state) => state.authState === "skipped");
