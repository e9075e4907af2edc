/**
 * Whoever asks about a folder while an answer for it is on the way gets that answer. Starting a process holds the
 * host's loop, the longer the more memory the host has, and a window asks several things at once.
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
