const PATIENCE_MS = 30_000;

/**
 * The common time limit for speech services and models: `giveUp` is called if nothing has come from them for
 * `PATIENCE_MS`. Later results are still used.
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
