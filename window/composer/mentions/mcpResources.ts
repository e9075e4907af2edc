/*
 * Loads the resources that MCP servers offer and ranks them for a typed query. The hook reads the
 * whole list when enabled and again on each reported change, while searching works on the loaded
 * list alone.
 */
import { useEffect, useState } from "react";
import type { OfServer, McpResource as ServerResource } from "../../../contract";
import { createRanking, scoreMention } from "./ranking";

/** A resource that an MCP server offers. */
export type McpResource = OfServer<ServerResource>;

const MAX_RESOURCES = 1000;

/** The resources of all connected servers. They are read again when one of them changes. */
export function useMcpResources(isEnabled: boolean): readonly McpResource[] {
  const [resources, setResources] = useState<readonly McpResource[]>([]);
  useEffect(() => {
    const api = window.mcpAPI;
    if (!isEnabled || !api) return;
    let latest = 0;
    const load = async () => {
      const id = ++latest;
      const answer = await api.getAllResources().catch(() => []);
      // Loads can overlap, and only the newest may set the state. Cleanup sets `latest` to -1,
      // which no load has as its ID, so late answers are dropped.
      if (id === latest) setResources(answer.slice(0, MAX_RESOURCES));
    };
    void load();
    const stops = [api.onResourcesChanged(() => void load()), api.onServersChanged(() => void load())];
    return () => {
      latest = -1;
      for (const stop of stops) stop();
    };
  }, [isEnabled]);
  return isEnabled ? resources : [];
}

export function findMcpResources(resources: readonly McpResource[], query: string): McpResource[] {
  const wanted = query.toLowerCase();
  const ranking = createRanking<McpResource>();
  for (const resource of resources) {
    const [name, server, ...others] = [
      resource.name,
      resource.serverName,
      resource.uri,
      resource.description ?? "",
    ].map((text) => text.toLowerCase());
    // The server name serves as the place: "do" against the server "docs" scores 60 + 10 * 2 / 4 =
    // 65, unless the resource's name matches better.
    ranking.add(resource, wanted ? scoreMention(wanted, name, server, others) : 1);
  }
  return ranking.entries();
}
