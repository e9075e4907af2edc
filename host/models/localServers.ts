import { hostText, normalizeEndpointUrl } from "../../contract";
import { bareHost, isOwnAddress, isThisMachine } from "../network/isThisMachine";
import { isTakenFrom, ownerOf } from "../network/ownerOf";
import type { ModelNotes } from "./openModelNotes";

/** The port that an endpoint names on this machine. */
export function localPortOf(endpoint = ""): number | undefined {
  const address = normalizeEndpointUrl(endpoint);
  const url = URL.canParse(address) ? new URL(address) : undefined;
  const isLocal = url && (isThisMachine(url) || isOwnAddress(bareHost(url)));
  return isLocal ? Number(url.port || (url.protocol === "https:" ? 443 : 80)) : undefined;
}

export type LocalServers = ReturnType<typeof createLocalServers>;

/**
 * When a server of this machine ends, any account can take its port, and would get what was meant for it. So a model,
 * speech, MCP or database server that runs under another account than the one that was connected is told nothing until
 * the user connects it again.
 */
export const createLocalServers = (notes: ModelNotes) => ({
  /** Why nothing may be sent there. */
  async refusal(endpoint: string | undefined): Promise<string | undefined> {
    const port = localPortOf(endpoint);
    if (port === undefined) return undefined;
    const known = await notes.ownerOf(port);
    if (known === undefined) await this.connect(endpoint);
    else if (await isTakenFrom(known, port)) return hostText("portOfOther", { port });
    return undefined;
  },
  async connect(endpoint: string | undefined): Promise<void> {
    const port = localPortOf(endpoint);
    const owner = port === undefined ? undefined : await ownerOf(port);
    if (port !== undefined && owner !== undefined && owner >= 0) await notes.setOwner(port, owner);
  },
});
