import { create } from "zustand";
import type { TerminalProfile } from "../../../contract";
import { isSameProjectPath, normalizeProjectPath } from "../../chat";
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { shownEmulator } from "./Emulator";
import { useTerminalProfileStore } from "./profileStore";
import { awaitTerminal } from "./terminalKeys";
import { hasSpoken } from "./terminalOutput";
import { selectProjectMetas, shellOf, useTerminalStore } from "./terminalStore";

/** After this many shells in a row have ended right after their start, no more are started automatically. */
export const MOST_QUICK_ENDS = 3;
const READY_CHECK_MS = 20;
/** How long to wait for a prompt. Some shells have none. */
const PROMPT_WAIT_MS = 2000;
const TERMINAL_WAIT_MS = 15_000;

/** Why the last terminal couldn't be started. */
export const useStartFailure = create<{ text?: string }>()(() => ({}));

/** How many terminals are being started, by project. */
const starting = new Map<string, number>();

interface Wish {
  /** the default profile if missing */
  profile?: TerminalProfile;
  /** the project's folder if missing */
  folder?: string;
}

export async function followProject(projectPath: string): Promise<void> {
  await Promise.all([
    useTerminalStore.getState().hydrate(),
    useTerminalProfileStore.getState().detectProfiles(),
  ]);
  useTerminalStore.getState().setProject(projectPath);
}

/** Starts a terminal on the user's request, so it also gets the focus. Returns whether it runs. */
async function startAsked(...wish: Parameters<typeof start>): Promise<boolean> {
  awaitTerminal(true);
  const runs = await start(...wish);
  if (!runs) awaitTerminal(false);
  return runs;
}

async function start(how: "createWithProfile" | "splitWithProfile", projectPath: string, wish: Wish) {
  starting.set(projectPath, (starting.get(projectPath) ?? 0) + 1);
  useStartFailure.setState({ text: undefined });
  await followProject(projectPath);
  const { profile = useTerminalProfileStore.getState().getDefaultProfile(), folder = projectPath } = wish;
  try {
    await useTerminalStore.getState()[how](profile, folder);
    return true;
  } catch (error) {
    logger.error(LogCategory.RENDERER, "Failed to create terminal: {}", error);
    useStartFailure.setState({
      text: i18n.t("common:terminal.couldNotStart", { shell: shellOf(profile), folder }),
    });
    return false;
  } finally {
    starting.set(projectPath, (starting.get(projectPath) ?? 1) - 1);
  }
}

export const newTerminal = (projectPath: string, wish: Wish = {}) =>
  startAsked("createWithProfile", projectPath, wish);
export const splitTerminal = (projectPath: string, wish: Wish = {}) =>
  startAsked("splitWithProfile", projectPath, wish);

/** Starts a terminal if the project has none. */
export function ensureTerminal(projectPath: string): void {
  const state = useTerminalStore.getState();
  const quickEnds = state.endByProject[normalizeProjectPath(projectPath)]?.quickEnds ?? 0;
  const isNeeded = selectProjectMetas(state).length === 0 && !starting.get(projectPath);
  if (isNeeded && quickEnds < MOST_QUICK_ENDS) void start("createWithProfile", projectPath, {});
}

/** Waits until the project's active terminal is shown and has its prompt. */
async function isActiveReady(projectPath: string): Promise<boolean> {
  for (let waited = 0; waited < TERMINAL_WAIT_MS; waited += READY_CHECK_MS) {
    const { activeId, projectPath: shown } = useTerminalStore.getState();
    const takesCommands = activeId && shownEmulator(activeId)?.takesCommands;
    if (takesCommands && isSameProjectPath(shown, projectPath))
      if (hasSpoken(activeId) || waited > PROMPT_WAIT_MS) return true;
    await new Promise((resolve) => setTimeout(resolve, READY_CHECK_MS));
  }
  return false;
}

/** The command that brings the shell to the folder. */
export function changeFolder(shell: string, folder: string): string {
  const name = shell.split(/[\\/]/).at(-1)?.toLowerCase() ?? "";
  if (name.startsWith("cmd")) return `cd /d "${folder}"`;
  const isPowerShell = /^(powershell|pwsh)/.test(name);
  return `cd '${folder.replaceAll("'", isPowerShell ? "''" : "'\\''")}'`;
}

/**
 * Returns what must run first to bring the shell to the project's folder: one command, or none if it's there. Returns
 * undefined if the shell can't take a command now.
 */
async function readyShell(id: number, projectPath: string): Promise<string[] | undefined> {
  const reader = await window.terminalAPI.readerOf(id);
  // The prompt of a new shell may look like that of an unfinished command, so it isn't checked.
  if (reader === "newShell") return [];
  if (reader === "program" || shownEmulator(id)?.goesOn) return undefined;
  const shell = useTerminalStore.getState().metas[id]?.shell ?? "";
  return reader === "elsewhere" ? [changeFolder(shell, projectPath)] : [];
}

/**
 * Shows a terminal whose shell waits for a command: the active one, else another, else a new one. Returns what to run in
 * it first. Returns nothing if even the new one is busy, because its shell starts a program first.
 */
export async function showWaitingShell(projectPath: string): Promise<string[] | undefined> {
  if (!(await isActiveReady(projectPath))) return undefined;
  const { activeId, setActive, ...state } = useTerminalStore.getState();
  const others = selectProjectMetas(state).map(({ id }) => id);
  for (const id of [activeId as number, ...others]) {
    const first = await readyShell(id, projectPath);
    if (!first) continue;
    setActive(id);
    return (await isActiveReady(projectPath)) ? first : undefined;
  }
  const profile = useTerminalProfileStore.getState().getDefaultProfile();
  // If the profile starts tmux in every shell, the second attempt prevents that: with `TMUX` set, such profiles assume
  // that they are already inside tmux.
  for (const env of [profile?.env, { ...profile?.env, TMUX: "none" }]) {
    const isNew = await newTerminal(projectPath, { profile: profile && { ...profile, env } });
    if (!isNew || !(await isActiveReady(projectPath))) return undefined;
    const id = useTerminalStore.getState().activeId as number;
    const first = await readyShell(id, projectPath);
    if (first) return first;
    useTerminalStore.getState().dispose(id);
  }
  const reason = i18n.t("common:terminal.noShellWaits");
  useNotificationQueueStore
    .getState()
    .showTransientError(i18n.t("common:terminal.commandBlocked", { reason }));
  return undefined;
}
