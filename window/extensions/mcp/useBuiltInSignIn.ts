/*
 * Drives the sign-in of a built-in server: reads the account from the host, follows its sign-in
 * events, and offers actions to sign in and out. Everything the card shows sits in one state
 * object, which is merged for partial changes and replaced when an account arrives by event.
 * Signing in connects the server first if needed, then either shows a code and opens the page for
 * it, or reports the result.
 */
import { useEffect, useState } from "react";
import type { McpDeviceCode, McpServer, McpSignInStatus } from "../../../contract";
import { useTranslation } from "../../i18n";
import { openExternal } from "../parts/leaveSettings";
import { connectServer, fetchServers, formatMcpError } from "./mcpStore";

interface SignInState extends Partial<McpSignInStatus> {
  code?: McpDeviceCode;
  message?: { text: string; isError?: boolean };
}

export type BuiltInSignIn = ReturnType<typeof useBuiltInSignIn>;

/** Signs in to a built-in server with a code. */
export function useBuiltInSignIn({ name, scope, status }: McpServer) {
  const { t } = useTranslation();
  const [state, setState] = useState<SignInState>({});
  const change = (fields: SignInState) => setState((before) => ({ ...before, ...fields }));
  // The account is read and followed only in this state. Leaving it runs the cleanup below, which
  // empties the sign-in state.
  const isReady = scope === "default" && status === "ready";

  useEffect(() => {
    if (!isReady) return;
    // An answer that arrives after the cleanup would otherwise put one server's account on
    // another's card.
    let isCurrent = true;
    window.mcpAPI.getSignInStatus(name).then(
      ({ account, accounts = [] }) =>
        isCurrent &&
        setState((before) => ({
          ...before,
          accounts,
          account: account ?? accounts.find((one) => one.isDefault)?.email,
        })),
      () => {},
    );
    // Expiry is checked first and drops a pending code. An account replaces the whole state, so
    // the code and any message disappear.
    const stop = window.mcpAPI.onSignInChanged((server, { expired, account, accounts }) => {
      if (server !== name) return;
      const message = { text: t("settings:mcp.serverCard.signInExpired"), isError: true };
      if (expired) setState((before) => ({ ...before, code: undefined, message }));
      else if (account) setState({ account, accounts });
    });
    return () => {
      isCurrent = false;
      stop();
      setState({});
    };
  }, [isReady, name, t]);

  const fail = (key: "signInFailed" | "signOutFailed", failure: unknown) =>
    change({
      message: {
        text: t(`settings:mcp.serverCard.${key}`, { error: formatMcpError(failure) }),
        isError: true,
      },
    });

  return {
    ...state,
    dropCode: () => change({ code: undefined }),
    async signIn() {
      change({ code: undefined, message: undefined });
      // `connectServer` records its error in the store and doesn't reject, so the sign-in is
      // attempted even if connecting failed.
      if (status !== "ready") await connectServer(name);
      try {
        // The servers are fetched again whether or not this succeeds, and the code appears only
        // after that.
        const { userCode, verificationUrl, account } = await window.mcpAPI
          .triggerSignIn(name)
          .finally(fetchServers);
        if (userCode && verificationUrl) {
          change({ code: { userCode, verificationUrl } });
          openExternal(verificationUrl);
        } else
          change(account ? { account } : { message: { text: t("settings:mcp.serverCard.alreadySignedIn") } });
      } catch (failure) {
        fail("signInFailed", failure);
      }
    },
    signOut: () =>
      window.mcpAPI.signOut(name).then(
        () => setState({}),
        (failure) => fail("signOutFailed", failure),
      ),
  };
}
