const lastStep = new Map<string, Promise<unknown>>();

/**
 * Runs the steps of one kind one after another. A record that is read, changed and written back would lose
 * a change that another step makes in between. A step that fails doesn't stop the next.
 */
export function inOrder<Result>(kind: string, step: () => Promise<Result>): Promise<Result> {
  const result = (lastStep.get(kind) ?? Promise.resolve()).then(step);
  lastStep.set(
    kind,
    result.catch(() => {}),
  );
  return result;
}
