import { create } from "zustand";
import type { McpOwnScope, McpPermissionRule, McpServer, McpServerConfig } from "../../../contract";
import { getHostErrorMessage } from "../../core";

interface MCPState {
  servers: Record<string, McpServer>;
  isLoading: boolean;
  isRefreshing: boolean;
  error: string | null;
  /** why servers from the project's file may be missing */
  fileFault: string;
  permissions: McpPermissionRule[];
}

/** The MCP servers as the host last reported them. They are only kept up to date while their settings page is open. */
export const useMCPStore = create<MCPState>()(() => ({
  servers: {},
  isLoading: false,
  isRefreshing: false,
  error: null,
  fileFault: "",
  permissions: [],
}));

const set = useMCPStore.setState;
const LONGEST_ERROR = 500;

export function formatMcpError(failure: unknown): string {
  const text = getHostErrorMessage(failure);
  return text.length > LONGEST_ERROR ? `${text.slice(0, LONGEST_ERROR)}...` : text;
}

/** Runs `work` and shows its error on the page. */
async function recording(work: () => Promise<unknown>): Promise<void> {
  set({ error: null });
  try {
    await work();
  } catch (failure) {
    set({ error: formatMcpError(failure) });
  }
}

const putServer = (name: string, record: McpServer) =>
  set(({ servers }) => ({ servers: { ...servers, [name]: record } }));

const readFileFault = async () => set({ fileFault: await window.mcpAPI.getFileFault() });

export async function fetchServers(): Promise<void> {
  set(Object.keys(useMCPStore.getState().servers).length ? { isRefreshing: true } : { isLoading: true });
  await recording(async () => {
    set({ servers: (await window.mcpAPI.getServers()) ?? {} });
    await readFileFault();
  });
  set({ isLoading: false, isRefreshing: false });
}

/** Keeps the servers up to date until the returned function is called. */
export function followServers(): () => void {
  const stops = [
    window.mcpAPI.onServerChanged(putServer),
    window.mcpAPI.onServersChanged((servers) => {
      set({ servers, isLoading: false });
      readFileFault().catch(() => {});
    }),
    window.mcpAPI.onReinitializing(() => set({ servers: {}, isLoading: true })),
    // Permissions may also change in another window or through an answer in a chat.
    window.mcpAPI.onToolsChanged(() => void fetchPermissions()),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

// The result of these calls comes with the server's next update.
export const connectServer = (name: string) => recording(() => window.mcpAPI.connectServer(name));
export const disconnectServer = (name: string) => recording(() => window.mcpAPI.disconnectServer(name));
export const cancelAuth = (name: string) => recording(() => window.mcpAPI.cancelAuth(name));
export const clearAuthTokens = (name: string) => recording(() => window.mcpAPI.clearAuthTokens(name));
export const removeServer = (name: string, scope: McpOwnScope, project?: string) =>
  recording(() => window.mcpAPI.removeServer(name, scope, project));

// `addServer`, `updateServer` and `enableServer` reject on failure, and their callers show the error.
export async function addServer(
  name: string,
  config: McpServerConfig,
  scope: McpOwnScope,
  project?: string,
): Promise<void> {
  putServer(name, await window.mcpAPI.addServer(name, config, scope, project));
}

export async function updateServer(
  name: string,
  config: McpServerConfig,
  scope: McpOwnScope,
  project?: string,
): Promise<void> {
  await window.mcpAPI.updateServer(name, config, scope, project);
  void recording(() => window.mcpAPI.reconnectServer(name));
}

export async function enableServer(name: string): Promise<void> {
  await window.mcpAPI.enableServer(name);
  void connectServer(name);
}

const readPermissions = async () => set({ permissions: (await window.mcpAPI.getPermissions()) ?? [] });

export const fetchPermissions = () =>
  readPermissions().catch((failure) => set({ error: formatMcpError(failure) }));
export const removePermission = (pattern: string) =>
  recording(() => window.mcpAPI.removePermission(pattern).then(readPermissions));

/** Switches tools off by adding a rule that denies them, and on by removing it. */
export const switchTools = (pattern: string, isOn: boolean) =>
  isOn
    ? removePermission(pattern)
    : recording(() => window.mcpAPI.setPermission(pattern, "deny").then(readPermissions));

export const useAreToolsOn = (pattern: string): boolean =>
  useMCPStore(
    ({ permissions }) => !permissions.some((rule) => rule.pattern === pattern && rule.action === "deny"),
  );
