import { type CompanionMessage, isRecord } from "../../../contract";

export interface CompanionProjectHistory {
  messages: CompanionMessage[];
  recap: string;
  lastClosedAt: number;
  tourOfferedAt?: number;
}
type Histories = Record<string, CompanionProjectHistory>;

const KEY = "companionSessions";
const MOST_PROJECTS = 20;

export async function readHistories(): Promise<Histories> {
  const stored = await window.storeAPI.get(KEY);
  return isRecord(stored) && isRecord(stored.byProject) ? (stored.byProject as Histories) : {};
}

/** Changes one project's record in what is stored now, since other windows write theirs too. */
export function changeHistory(
  projectKey: string,
  change: (before?: CompanionProjectHistory) => CompanionProjectHistory | undefined,
): Promise<void> {
  const write = async () => {
    const { [projectKey]: before, ...others } = await readHistories();
    const after = change(before);
    const newest = Object.entries(after ? { ...others, [projectKey]: after } : others)
      .sort(([, a], [, b]) => b.lastClosedAt - a.lastClosedAt)
      .slice(0, MOST_PROJECTS);
    await window.storeAPI.set(KEY, { byProject: Object.fromEntries(newest) });
  };
  return navigator.locks.request(KEY, write).catch(() => {});
}

/** After a write that was under way, which would bring back what it had read. */
export const removeHistories = (): Promise<unknown> =>
  navigator.locks.request(KEY, () => window.storeAPI.delete(KEY)).catch(() => {});
