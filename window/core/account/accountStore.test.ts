/*
 * Drives the account store through a stubbed `window.authAPI` and checks the state that its
 * actions leave behind. A test first sets the host's answers, then awaits the action and reads the
 * store. The store is shared by the whole file and is therefore reset after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { useAuthStore } from "./accountStore";
import { toAuthErrorMessage } from "./authErrors";
import { initialAuthState } from "./state";

/**
 * Kept as a function, because zustand replaces the state object on a change and a stored snapshot
 * would go stale.
 */
const account = useAuthStore.getState;

/** Answers the account's calls; those that a test doesn't name fail. */
function answer(authAPI: Record<string, unknown>) {
  vi.stubGlobal("window", { authAPI, hostAPI: { getUnsavedFiles: () => ["/a"] } });
}
afterEach(() => {
  vi.unstubAllGlobals();
  // Merges the initial data over the state, so the store keeps its actions.
  useAuthStore.setState(initialAuthState);
});

test.each([
  [
    { state: "authenticated", email: "", name: "Mo" },
    { authState: "authenticated", email: null, name: "Mo" },
  ],
  [{ state: "none", signInSkipped: true }, { authState: "skipped" }],
  [{ state: "none" }, { authState: "unauthenticated" }],
])("a check answered with %j", async (result, state) => {
  answer({ check: async () => result });
  await account().checkAuth();
  expect(account()).toMatchObject(state);
});

// The order of the code list decides, not the order in the text: `OAUTH_FAILED` comes before
// `NETWORK_ERROR` there, so a text with both reads as a failed sign-in.
test.each([
  [new Error("Sign-in was Cancelled"), null],
  [
    Object.assign(new Error("x"), { code: "TOKEN_INVALID" }),
    "Your session has expired. Please sign in again.",
  ],
  [new Error("NETWORK_ERROR after OAUTH_FAILED"), "Sign-in failed. Please try again."],
  [new Error("NETWORK_ERROR"), "Network error. Please check your internet connection."],
  [new Error("odd"), "Sign-in failed. Please try again."],
])("%s reads as %j", (failure, text) => {
  expect(toAuthErrorMessage(failure)).toBe(text);
});

test("an address that isn't verified asks for that instead of showing an error", async () => {
  const refusal = Object.assign(new Error("Sign-in failed"), { code: "EMAIL_NOT_VERIFIED" });
  answer({ loginWithCredentials: () => Promise.reject(refusal) });
  await account().loginWithCredentials(" mo@example.org ", "secret");
  expect(account()).toMatchObject({
    authState: "needsVerification",
    email: "mo@example.org",
    error: null,
    isLoggingIn: false,
  });
});

test("work that a restart would end is confirmed first", async () => {
  const work = { generations: 2, terminals: 0, backgroundTasks: 0, unsavedFiles: 1 };
  const asked: unknown[][] = [];
  // One count isn't a number, so the answer isn't taken as a request to confirm and nothing is
  // pending.
  let reply: unknown = { needsConfirmation: { ...work, terminals: undefined } };
  answer({
    setSignInSkipped: async (...args: unknown[]) => {
      // Recording `pendingRestart` during the call shows that it is cleared before the host is
      // asked; hence the null in the expected arguments.
      asked.push([...args, account().pendingRestart]);
      return reply;
    },
  });
  await account().skipSignIn();
  expect(account().pendingRestart).toBeNull();
  reply = { needsConfirmation: work };
  await account().skipSignIn();
  expect(account()).toMatchObject({ authState: "loading", pendingRestart: { skipped: true, work } });
  reply = "active";
  await account().confirmPendingRestart();
  expect(asked.at(-1)).toEqual([true, { confirmed: true, unsavedFiles: 1 }, null]);
  expect(account().authState).toBe("skipped");
});

test("a failed switch shows who is signed in now, and a second one doesn't start beside it", async () => {
  const switchAccount = vi.fn(() => Promise.reject(new Error("TOKEN_INVALID")));
  answer({
    switchAccount,
    // Asked after the switch has failed; the error text has to survive applying this answer.
    check: async () => ({ state: "authenticated", email: "old@example.org" }),
    listAccounts: async () => [{ id: "1", email: "old@example.org", isActive: true }],
  });
  // The first call sets its flag before it waits, so the second returns at once.
  await Promise.all([account().switchAccount("2"), account().switchAccount("2")]);
  expect(switchAccount).toHaveBeenCalledTimes(1);
  expect(account()).toMatchObject({
    email: "old@example.org",
    error: "Your session has expired. Please sign in again.",
    isSwitchingAccount: false,
    accounts: [{ id: "1" }],
  });
});

test("without an answer, one way to sign in is offered", async () => {
  answer({ getProviders: () => Promise.reject(new Error("away")) });
  await account().loadProviders();
  expect(account().providers).toEqual([{ id: "google", name: "Google", enabled: true }]);
});
