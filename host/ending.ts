import { LogCategory } from "../contract";
import type { Log } from "./application/log";
import { allSaved } from "./storage/createSaver";
import type { QuitExchange } from "./windows/quit";

/** How the program ends. */
export interface Ending {
  /** to be done before the last writes are waited for and the process goes */
  before(work: () => unknown): void;
  /** asks the windows first; asked again while they are asked, it ends at once */
  request(): Promise<void>;
}

/** npm passes on a Ctrl+C that the terminal has already sent; both are one request. */
const SAME_REQUEST_MS = 500;
/** Nothing that hangs may keep the process alive. */
const MAX_WORK_MS = 5000;

export function createEnding(quit: QuitExchange, log: Log): Ending {
  const works: (() => unknown)[] = [];
  let requestedAt = 0;
  let isAsking = false;

  async function end(): Promise<void> {
    const tooLong = new Promise((resolve) => setTimeout(resolve, MAX_WORK_MS));
    const finish = async () => {
      // A feature that was just being loaded adds its work meanwhile.
      for (let begun = 0; begun < works.length; ) {
        const next = works.slice(begun);
        begun = works.length;
        await Promise.allSettled(next.map(async (work) => work()));
      }
      await Promise.all([allSaved(), log.settled()]);
    };
    await Promise.race([tooLong, finish()]);
    process.exit(0);
  }

  return {
    before: (work) => void works.push(work),
    request: async () => {
      if (Date.now() - requestedAt < SAME_REQUEST_MS) return;
      requestedAt = Date.now();
      if (isAsking) return end();
      isAsking = true;
      const mayQuit = await quit
        .mayQuit(() =>
          console.error(
            "Some files are unsaved. Answer in the window, or press Ctrl+C again to quit anyway.",
          ),
        )
        .catch((error) => {
          log.error(LogCategory.LIFECYCLE, "Asking the windows before quitting failed: {}", error);
          return true;
        });
      if (mayQuit) return end();
      isAsking = false;
      console.error("Vantre goes on running.");
    },
  };
}
