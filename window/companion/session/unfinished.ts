import type { CompanionMessage } from "../../../contract";

const keyOf = (projectRoot: string) => `companion-unfinished:${projectRoot}`;

/** Stores incomplete messages for the reloaded page, because a page that is being closed can't wait for the host. */
export function keepUnfinished(projectRoot: string, messages: CompanionMessage[]): void {
  const unfinished = messages.filter(({ isComplete, text }) => !isComplete && text);
  if (unfinished.length > 0) sessionStorage.setItem(keyOf(projectRoot), JSON.stringify(unfinished));
}

export function takeUnfinished(projectRoot: string): CompanionMessage[] {
  const kept = sessionStorage.getItem(keyOf(projectRoot));
  sessionStorage.removeItem(keyOf(projectRoot));
  return kept ? JSON.parse(kept) : [];
}
