import type { CompanionMessage } from "../../../contract";

const keyOf = (projectRoot: string) => `companion-unfinished:${projectRoot}`;

/** A page that leaves can't wait for the host: what stands half said on screen is kept here for the reloaded one. */
export function keepUnfinished(projectRoot: string, messages: CompanionMessage[]): void {
  const unfinished = messages.filter(({ isComplete, text }) => !isComplete && text);
  if (unfinished.length > 0) sessionStorage.setItem(keyOf(projectRoot), JSON.stringify(unfinished));
}

export function takeUnfinished(projectRoot: string): CompanionMessage[] {
  const kept = sessionStorage.getItem(keyOf(projectRoot));
  sessionStorage.removeItem(keyOf(projectRoot));
  return kept ? JSON.parse(kept) : [];
}
