import { ignore, refuse } from "../refuse";

export const accountChannels = () => ({
  requests: refuse("This part of Vantre", [
    "auth:check",
    "auth:login",
    "auth:loginWithCredentials",
    "auth:signUp",
    "auth:forgotPassword",
    "auth:resendVerification",
    "auth:cancel",
    "auth:signOut",
    "auth:setSignInSkipped",
    "auth:listAccounts",
    "auth:switchAccount",
    "auth:removeAccount",
    "auth:refreshBilling",
    "auth:openBillingPortal",
    "auth:getProviders",
    "auth:getVantreApiKey",
  ]),
  messages: ignore([]),
});
