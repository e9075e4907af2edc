import { LogCategory, type WorkUnderWay } from "../../contract";
import { allSaved } from "../storage/createSaver";
import type { Log } from "../storage/log";
import type { QuitExchange } from "./quit";

type Count = () => number | Promise<number>;

/** Ends the program. If that would interrupt work, the user is asked first. */
export interface Ending {
  /** adds work to be done before the process ends */
  before(work: () => unknown): void;
  /** sets the function that counts the running work of one kind */
  breaksOff(kind: keyof WorkUnderWay, count: Count): void;
  /** ends the program if the user agrees; a second Ctrl+C in the console ends it at once */
  request(signal?: NodeJS.Signals): Promise<void>;
  /** ends the program once no work is running, unless `isWanted` returns false because a window was opened again */
  whenDone(isWanted: () => boolean): Promise<void>;
}

/** Signals within this time count as one. On Ctrl+C, the terminal sends a signal, and npm sends another. */
const SAME_REQUEST_MS = 500;
/** The process ends after this time, even if the work that should be done before isn't finished. */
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
      // While this work runs, a feature that was still loading can add more work.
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
      // These signals mean that the system soon kills the process, so the user is only asked about unsaved text.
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
      // Until the windows have answered, this assumes that they have unsaved text.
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
