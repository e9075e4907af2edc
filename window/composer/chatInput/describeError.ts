import { getErrorMessage } from "../../core";

/** What a failure says to the user, without the road on which it came from the host. */
export const describeError = (error: unknown): string =>
  (getErrorMessage(error) || String(error)).replace(
    /^Error invoking remote method '[^']*': (?:Error: )?/,
    "",
  );
