import type { AnswerCall } from "./answer";
import type { CallsEnd } from "./runCalls";

const MOST_VAIN_ROUNDS = 25;
/** A round that brought nothing but a cut call is as long as an answer can be, and costs accordingly. */
const CUT_COUNTS_AS = 7;

/** The same question to these has the same answer. Others may be asked again and again, to wait for something. */
const READS_FILES = new Set(["Read", "ReadRange", "Grep", "Glob"]);

/**
 * Notices when a model is stuck: it calls what can't be run, or reads the same again, round after round. Nobody
 * may be there to stop it, and each round costs money.
 */
export class Headway {
  private vainRounds = 0;
  private before = "";

  /** Answers whether it's time to give up. */
  isStuck(
    calls: AnswerCall[],
    { results, hasRun }: Pick<CallsEnd, "results" | "hasRun">,
    /** the last call was too long to be written */
    isCut: boolean,
  ): boolean {
    const round = calls.every(({ name }) => READS_FILES.has(name))
      ? JSON.stringify([calls.map(({ name, input }) => [name, input]), results.map(({ content }) => content)])
      : "";
    const isVain = isCut || !hasRun || (round !== "" && round === this.before);
    this.before = round;
    this.vainRounds = isVain ? this.vainRounds + (isCut && !hasRun ? CUT_COUNTS_AS : 1) : 0;
    return this.vainRounds >= MOST_VAIN_ROUNDS;
  }

  /** The user has said something that may help. */
  reset(): void {
    this.vainRounds = 0;
  }
}
