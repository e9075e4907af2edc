const PATIENCE_MS = 30_000;

/**
 * The common time limit for speech services and models: after this much silence, `giveUp` is called, which gives the
 * user the turn. Later results are still used.
 */
export function createPatience(giveUp: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => clearTimeout(timer);
  return {
    end,
    renew(waitMs = PATIENCE_MS): void {
      end();
      timer = setTimeout(giveUp, waitMs);
    },
  };
}
