/**
 * Returns a function that gives the same answers as `ask`, but starts fewer processes. If it's called for a folder
 * while an earlier call for this folder is still running, both calls get the same answer.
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
