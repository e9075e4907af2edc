const MAX_AGE_MS = 10_000;
const MAX_ENTRIES = 32;

/**
 * Every write to the host's settings comes back as a change, to the writer too. A recorder remembers what
 * this window wrote, so that it needn't apply its own large values again.
 */
export interface WriteEchoRecorder {
  record(value: unknown): void;
  /** Tells whether the value is one that was recorded a short time ago, and forgets that one. */
  consume(value: unknown): boolean;
  reset(): void;
}

export function createWriteEchoRecorder(): WriteEchoRecorder {
  let entries: { fingerprint: string; recordedAt: number }[] = [];
  const dropOld = () => {
    const now = Date.now();
    entries = entries.filter(({ recordedAt }) => now - recordedAt < MAX_AGE_MS);
  };
  return {
    record: (value) => {
      dropOld();
      entries.push({ fingerprint: writeFingerprint(value), recordedAt: Date.now() });
      entries = entries.slice(-MAX_ENTRIES);
    },
    consume: (value) => {
      dropOld();
      const index = entries.findIndex(({ fingerprint }) => fingerprint === writeFingerprint(value));
      if (index >= 0) entries.splice(index, 1);
      return index >= 0;
    },
    reset: () => {
      entries = [];
    },
  };
}

const writeFingerprint = (value: unknown): string => JSON.stringify(value) ?? "";
