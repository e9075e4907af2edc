/** Wraps `ask` so that simultaneous calls for the same folder share one run, since each run starts a process. */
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
