import { LogCategory, type WorkUnderWay } from "../../contract";
import { allSaved } from "../storage/createSaver";
import type { Log } from "../storage/log";
import type { QuitExchange } from "./quit";

type Count = () => number | Promise<number>;

/** How the program ends. It asks the user before it breaks off any work. */
export interface Ending {
  /** adds work to be done before the process ends */
  before(work: () => unknown): void;
  /** sets the function that counts the running work of one kind */
  breaksOff(kind: keyof WorkUnderWay, count: Count): void;
  /** ends the program if the windows agree; a second Ctrl+C in the console doesn't wait for their answer */
  request(signal?: NodeJS.Signals): Promise<void>;
  /** ends as soon as nothing is under way, if that is still wanted then */
  whenDone(isWanted: () => boolean): Promise<void>;
}

/** Signals this close together are one request: npm passes on a Ctrl+C that the terminal has already sent. */
const SAME_REQUEST_MS = 500;
/** How long the last work may take, so that nothing that hangs keeps the process alive. */
const MAX_WORK_MS = 5000;
const LOOK_AGAIN_MS = 2000;
const NOTHING: WorkUnderWay = { generations: 0, terminals: 0, backgroundTasks: 0 };

export function createEnding(
  quit: Pick<QuitExchange, "mayQuit" | "canBeAnswered">,
  log: Pick<Log, "settled" | "error">,
): Ending {
  const works: (() => unknown)[] = [];
  const counts: Record<keyof WorkUnderWay, Count> = {
    generations: () => 0,
    terminals: () => 0,
    backgroundTasks: () => 0,
  };
  let signalledAt = 0;
  let isAsking = false;
  let wasInterrupted = false;
  let hasUnsaved = false;

  async function end(): Promise<void> {
    const tooLong = new Promise((resolve) => setTimeout(resolve, MAX_WORK_MS));
    const finish = async () => {
      // Work can be added while this runs, by a feature that was just being loaded.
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

  async function underWay(): Promise<WorkUnderWay> {
    const [generations, terminals, backgroundTasks] = await Promise.all([
      counts.generations(),
      counts.terminals(),
      counts.backgroundTasks(),
    ]);
    return { generations, terminals, backgroundTasks };
  }

  function tellHow(): void {
    const reason = hasUnsaved ? "Some files are unsaved." : "Work is still under way.";
    const way = quit.canBeAnswered() ? "Answer in the window, or press" : "Press";
    console.error(`${reason} ${way} Ctrl+C again to quit anyway.`);
  }

  const mayEnd = (isByForce: boolean) =>
    quit.mayQuit(isByForce ? async () => NOTHING : underWay, (isUnsaved) => {
      hasUnsaved = isUnsaved;
      tellHow();
    });

  return {
    before: (work) => void works.push(work),
    breaksOff: (kind, count) => {
      counts[kind] = count;
    },
    request: async (signal) => {
      if (signal) {
        if (Date.now() - signalledAt < SAME_REQUEST_MS) return;
        signalledAt = Date.now();
      }
      const isFromConsole = signal === "SIGINT";
      // The service or the machine ends (SIGTERM), or the console was closed on Windows (SIGHUP). The process is killed
      // soon after, so only unsaved text is asked about. Elsewhere, SIGHUP can also mean a lost connection.
      const isByForce = signal === "SIGTERM" || (signal === "SIGHUP" && process.platform === "win32");
      const isLeftAlone = () => (isByForce || signal === "SIGHUP") && !quit.canBeAnswered();
      if (isLeftAlone() || (isByForce && isAsking && !hasUnsaved)) return end();
      if (isAsking) {
        if (isFromConsole && wasInterrupted) return end();
        wasInterrupted ||= isFromConsole;
        if (signal) tellHow();
        return;
      }
      isAsking = true;
      // Text counts as unsaved until the windows have answered.
      hasUnsaved = true;
      wasInterrupted = isFromConsole;
      const isAgreed = await mayEnd(isByForce).catch((error) => {
        log.error(LogCategory.LIFECYCLE, "Asking the windows before quitting failed: {}", error);
        return false;
      });
      if (isAgreed || isLeftAlone()) return end();
      isAsking = false;
      console.error("Vantre goes on running.");
    },
    whenDone: async (isWanted) => {
      for (let hasTold = false; isWanted(); ) {
        const work = await underWay();
        if (isWanted() && !Object.values(work).some(Boolean)) return end();
        if (!hasTold && isWanted())
          console.error("Every window is closed. Vantre ends when its work is done.");
        hasTold = true;
        await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS));
      }
    },
  };
}
