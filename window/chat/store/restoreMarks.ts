/** Tells a restore of a chat's state whether its answers are still wanted. */
export function createRestoreMarks() {
  const running = new Map<string, symbol>();
  let epoch = 0;

  return {
    /** the project changed: nothing that was asked for before applies */
    endAll: (): void => {
      epoch++;
      running.clear();
    },
    end: (sessionId: string): void => void running.delete(sessionId),
    /** takes over from an earlier restore of the chat */
    begin: (sessionId: string) => {
      const mark = Symbol(sessionId);
      const startEpoch = epoch;
      running.set(sessionId, mark);
      const isCurrent = () => running.get(sessionId) === mark;
      return {
        isSameEpoch: () => epoch === startEpoch,
        isCurrent,
        end: () => {
          if (isCurrent()) running.delete(sessionId);
        },
      };
    },
  };
}

export type RestoreMarks = ReturnType<typeof createRestoreMarks>;
