/**
 * Wraps `ask` so that simultaneous calls for the same folder share one run. A window makes several requests at once,
 * and each start of a process blocks the host for a moment.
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
