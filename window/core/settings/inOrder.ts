const lastStep = new Map<string, Promise<unknown>>();

/**
 * Runs steps of the same kind one after another. Without this, two steps that each read, change and write a
 * record could lose one of the changes. If a step fails, the next one still runs.
 */
export function inOrder<Result>(kind: string, step: () => Promise<Result>): Promise<Result> {
  const result = (lastStep.get(kind) ?? Promise.resolve()).then(step);
  lastStep.set(
    kind,
    result.catch(() => {}),
  );
  return result;
}
