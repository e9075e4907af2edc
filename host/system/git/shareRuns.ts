/**
 * Wraps `ask` so that calls for the same folder share one run while it lasts. A window asks several things at once, and
 * each start of a process blocks the host for a moment.
 */
export function shareRuns<Answer>(
  ask: (folder: string) => Promise<Answer>,
): (folder: string) => Promise<Answer> {
  const running = new Map<string, Promise<Answer>>();
  return (folder) => {
    const answer = running.get(folder) ?? ask(folder).finally(() => running.delete(folder));
    running.set(folder, answer);
    return answer;
  };
}
