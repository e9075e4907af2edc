/*
 * Answers the requests about accounts with fixed values, without any state. Checking, switching
 * and signing out report the same signed-out result, lists are empty, and what can't work without
 * a service throws. Signing in with credentials returns its error as a value instead.
 */
import type { AuthResult } from "../../contract";
import type { RequestHandlers } from "../channels";

const NOBODY: AuthResult = { state: "unauthenticated", signInSkipped: true };

/** Vantre has no account service, so nobody is ever signed in. */
export function accountChannels() {
  // Returns a handler instead of throwing at once, so that the table below can be built and the
  // error only comes with the request.
  const noService = (what: string) => () => {
    throw new Error(`${what} needs an account service, and Vantre has none. It works without an account.`);
  };
  const requests = {
    "auth:check": () => NOBODY,
    "auth:getProviders": () => [],
    "auth:listAccounts": () => [],
    "auth:signOut": () => NOBODY,
    "auth:switchAccount": () => NOBODY,
    "auth:removeAccount": () => NOBODY,
    "auth:setSignInSkipped": () => "active" as const,
    "auth:login": () => {
      throw new Error("OAUTH_NOT_CONFIGURED");
    },
    "auth:loginWithCredentials": () => ({
      ok: false as const,
      error: { code: "OAUTH_NOT_CONFIGURED", message: "Vantre has no account service to sign in to." },
    }),
    "auth:cancel": () => {},
    "auth:signUp": noService("Signing up"),
    "auth:forgotPassword": noService("Resetting a password"),
    "auth:resendVerification": noService("Verifying an address"),
    "auth:refreshBilling": () => ({ hasBilling: false, unlimitedTier: null, plan: null }),
    "auth:openBillingPortal": noService("Billing"),
    "auth:getVantreApiKey": () => null,
  } satisfies Partial<RequestHandlers>;
  return { requests, messages: {} };
}
