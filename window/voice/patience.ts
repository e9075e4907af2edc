const PATIENCE_MS = 30_000;

/**
 * The one limit for everybody who waits for a service of speech or a model: after so long in silence the user
 * has the turn again. What comes later still counts, since a slow service isn't gone.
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
