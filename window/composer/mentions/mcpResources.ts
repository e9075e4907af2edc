import { useEffect, useState } from "react";
import { isRecord } from "../../../contract";
import { createRanking, scoreMention } from "./ranking";

/** What an MCP server offers to read. */
export interface McpResource {
  uri: string;
  name: string;
  serverName: string;
  description?: string;
}

const MAX_RESOURCES = 1000;

const isMcpResource = (value: unknown): value is McpResource =>
  isRecord(value) && [value.uri, value.name, value.serverName].every((field) => typeof field === "string");

/** The resources of all connected servers, read again whenever one changes. */
export function useMcpResources(isEnabled: boolean): readonly McpResource[] {
  const [resources, setResources] = useState<readonly McpResource[]>([]);
  useEffect(() => {
    const api = window.mcpAPI;
    if (!isEnabled || !api) return;
    let latest = 0;
    const load = async () => {
      const id = ++latest;
      const answer = await api.getAllResources().catch(() => []);
      const listed = Array.isArray(answer) ? answer.filter(isMcpResource).slice(0, MAX_RESOURCES) : [];
      if (id === latest) setResources(listed);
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
    ranking.add(resource, wanted ? scoreMention(wanted, name, server, others) : 1);
  }
  return ranking.entries();
}
