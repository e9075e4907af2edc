import { hostText, normalizeEndpointUrl } from "../../contract";
import { namesThisMachine } from "../network/leadsToThisMachine";
import { isTakenFrom, ownerOf } from "../network/ownerOf";
import type { ModelNotes } from "./openModelNotes";

export function localPortOf(endpoint = ""): number | undefined {
  const address = normalizeEndpointUrl(endpoint);
  const url = URL.canParse(address) ? new URL(address) : undefined;
  const isLocal = url && namesThisMachine(url);
  return isLocal ? Number(url.port || (url.protocol === "https:" ? 443 : 80)) : undefined;
}

declare const isChecked: unique symbol;
/** A server to which keys may be sent, because `check` or `behindSocket` has approved it. */
export type Checked<Server> = Server & { readonly [isChecked]: true };

/**
 * For a server that is reached through a socket file instead of a port. It needs no check, since no other account can
 * take over that file.
 */
export const behindSocket = <Server>(server: Server) => server as Checked<Server>;

export type LocalServers = ReturnType<typeof createLocalServers>;

/**
 * Checks servers on this machine before requests are sent to them. When a server has ended, a program of another
 * account could take over its port, and would get the user's keys.
 */
export const createLocalServers = (notes: ModelNotes) => ({
  /**
   * The ports on which Vantre itself runs a local model. If the model has ended, the value is the reason. While it
   * runs, the value is undefined.
   */
  engines: new Map<number, string | undefined>(),
  runsEngine(endpoint: string | undefined): boolean {
    const port = localPortOf(endpoint) ?? 0;
    return this.engines.has(port) && this.engines.get(port) === undefined;
  },
  whyEnded(endpoint: string | undefined): Error | undefined {
    const why = this.engines.get(localPortOf(endpoint) ?? 0);
    return why === undefined ? undefined : new Error(why);
  },
  /**
   * Returns `server` unchanged, but with a type that shows that it was checked. Throws an error if another account has
   * taken its port, or if Vantre's local model there has ended.
   */
  async check<Server>(server: Server, endpoint: string | undefined): Promise<Checked<Server>> {
    const port = localPortOf(endpoint);
    if (port === undefined) return server as Checked<Server>;
    const ended = this.whyEnded(endpoint);
    if (ended) throw ended;
    const known = await notes.ownerOf(port);
    if (known === undefined) await this.connect(endpoint);
    else if (await isTakenFrom(known, port)) throw new Error(hostText("portOfOther", { port }));
    return server as Checked<Server>;
  },
  /** Notes the account that runs the server now. From then on, `check` accepts that account. */
  async connect(endpoint: string | undefined): Promise<void> {
    const port = localPortOf(endpoint);
    const owner = port === undefined ? undefined : await ownerOf(port);
    if (port !== undefined && owner !== undefined && owner >= 0) await notes.setOwner(port, owner);
  },
});
