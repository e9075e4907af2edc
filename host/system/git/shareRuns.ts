/**
 * Each run of `ask` starts a process. If it's called again for a folder while such a run is going on, both calls get
 * the answer of that run.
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
