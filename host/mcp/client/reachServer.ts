import { hostText, type McpServerConfig } from "../../../contract";
import { socketFetch } from "../../network/socketRequests";
import { openSession, type Session, type SessionEvents } from "./session";
import { createSignIn, type SignInVault } from "./signIn";
import { StdioTransport } from "./stdioTransport";
import { hasForgottenSession, isUnreachable, needsSignIn, refusalOf, webTransport } from "./webTransport";

// This folder's code runs in a worker thread, since loading the MCP library would block the host too long.

/** What is needed to connect to an MCP server. */
export interface Reach extends SessionEvents {
  /** the server's configuration, with values in place of references such as `${KEY}` */
  config: McpServerConfig;
  cwd: string;
  /** the socket file of a local app's server; requests go there instead of to the address in `config` */
  socket?: string;
  vault: SignInVault;
  signal: AbortSignal;
  /** whether a browser may open for a sign-in: only if the user started the connection */
  maySignIn(): Promise<boolean>;
  /** opens the server's sign-in page in the browser */
  onSigningIn(address: string): Promise<void>;
}

export interface Failure {
  error: string;
  errorDetail?: string;
  authError?: string;
  requiresAuth?: boolean;
}

/** An open connection to an MCP server, also called a session. */
export interface Reached extends Session {
  usesSignIn: boolean;
  /** why the connection has ended, if the host didn't end it */
  lastWords(): Failure;
  /**
   * Tells what to do after a request has failed with `error`:
   * - "restarted": the server no longer knows the session, for example after a restart. Repeat the request in a new
   *   session.
   * - a `Failure`: the connection is lost, for this reason.
   * - undefined: only this request has failed.
   */
  judge(error: unknown): "restarted" | Failure | undefined;
}

const messageOf = (error: unknown): string => {
  const { message, code } = error as NodeJS.ErrnoException;
  return message || code || String(error);
};

/** Finds the line of a program's last output that says why it ended. */
function reasonIn(lastWords: string): string | undefined {
  const lines = lastWords
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  return (
    lines.findLast((line) => /^[\w.]*(Error|Exception)\b.*: /.test(line)) ??
    lines.find((line) => /error|not found|missing|required|invalid|cannot|failed/i.test(line)) ??
    lines.at(-1)
  );
}

const signInFailure = (authError: string): Failure => ({ error: authError, authError, requiresAuth: true });
const SIGN_IN_NEEDED = signInFailure(hostText("mcpNeedsSignIn"));

export const reachServer = (reach: Reach): Promise<Reached | Failure> =>
  (reach.config.type === "stdio" ? startProgram(reach) : callAddress(reach)).catch(
    (error) => refusalOf(error) ?? { error: messageOf(error) },
  );

async function startProgram(reach: Reach): Promise<Reached | Failure> {
  const transport = new StdioTransport(reach.config, reach.cwd);
  const failure = (error = "The server has ended."): Failure => {
    const lastWords = transport.lastWords.trim();
    const reason = error.includes("exit code") && reasonIn(lastWords);
    return {
      error: reason ? `${error} ${reason}` : error,
      errorDetail: lastWords ? `${error}\n${lastWords}` : undefined,
    };
  };
  try {
    const session = await openSession(transport, reach, reach.signal);
    return {
      ...session,
      usesSignIn: false,
      lastWords: () => failure(transport.ending),
      judge: () => undefined,
    };
  } catch (error) {
    // If the server's program ends, the library only says that the connection was closed. `transport`, which has
    // started the program, knows the reason.
    return failure(/Connection closed|ENOENT/.test(messageOf(error)) ? transport.ending : messageOf(error));
  }
}

async function callAddress(reach: Reach): Promise<Reached | Failure> {
  const { config, signal, socket } = reach;
  const send = socket ? socketFetch(socket) : undefined;
  const signIn = createSignIn(config.url ?? "", reach.vault);
  const hasOwnKey = Object.entries(config.headers ?? {}).some(
    ([name, value]) => value && /^authorization$/i.test(name),
  );
  const wantsSignIn = (error: unknown) => !hasOwnKey && needsSignIn(error);

  const connect = async (usesSignIn: boolean): Promise<Reached> => ({
    ...(await openSession(
      webTransport(config, { authProvider: usesSignIn ? signIn.provider : undefined, send }),
      reach,
      signal,
    )),
    usesSignIn,
    lastWords: () => ({ error: hostText("mcpConnectionLost") }),
    judge(error) {
      if (hasForgottenSession(error)) return "restarted";
      if (wantsSignIn(error)) return SIGN_IN_NEEDED;
      return isUnreachable(error) ? { error: messageOf(error) } : undefined;
    },
  });

  let refusal: Failure | undefined;
  try {
    return await connect(!hasOwnKey && (await signIn.hasTokens()));
  } catch (error) {
    if (!wantsSignIn(error)) throw error;
    if (!(await reach.maySignIn())) return SIGN_IN_NEEDED;
    refusal = refusalOf(error);
  }

  const listener = await signIn.listen(signal);
  try {
    // This attempt is meant to be refused: from the refusal, `signIn` learns where the authorisation server is.
    const transport = webTransport(config, { authProvider: signIn.provider });
    await openSession(transport, { ...reach, onClosed: () => {} }, signal).then(
      (session) => session.close(),
      async (error) => {
        if (!needsSignIn(error)) throw error;
        const address = signIn.address();
        refusal = undefined;
        signal.throwIfAborted();
        const opened = reach.onSigningIn(address).catch((failure) => {
          throw new Error(hostText("mcpNoBrowser", { reason: messageOf(failure) }));
        });
        const code = await Promise.race([listener.code, opened.then(() => listener.code)]);
        await webTransport(config, { authProvider: signIn.provider }).finishAuth(code);
      },
    );
    return await connect(true);
  } catch (error) {
    // Many servers have no sign-in and want a key instead. The first answer says so better than the failed attempt.
    return refusal ?? signInFailure(messageOf(error));
  } finally {
    listener.close();
  }
}
