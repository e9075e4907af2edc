import type { QueuedMessage } from "../../contract";
import type { Progress } from "../chats/unsentMessages";
import type { ReservedTurn, RunningTurn } from "./turns";

interface WaitingTurn extends ReservedTurn {
  prompt: string;
  /**
   * A turn is the work on one message. While this turn waits, the running turn may already give this turn's message to
   * the model. This says how far that has come.
   */
  progress: Progress;
  /** the user has stopped the chat, so this message waits until they send it again */
  isHeld?: boolean;
  admit(): void;
  withdraw(reason: Error): void;
}

/** Vantre's windows aren't told of shorter turns, since the sign that the chat is busy would only flicker. */
const ANNOUNCE_AFTER_MS = 100;

export interface ChatTurnsListener {
  queueChanged(): void;
  /** The user has taken back a message that the running turn was about to use. */
  calledBack(token: string): void;
  admitted(turn: RunningTurn): void;
  /** The turn is still running `ANNOUNCE_AFTER_MS` after it was admitted. */
  began(turn: RunningTurn): void;
  /** `wasAnnounced`: whether `began` was called. `next`: the chat's next turn, if one was waiting. */
  ended(turn: RunningTurn, wasAnnounced: boolean, next: RunningTurn | null): void;
}

/**
 * The turns of one chat. In each turn, the model answers a message of the user. One turn runs at a time, and further
 * messages wait in order for a turn of their own.
 *
 * The running turn can also take up a waiting message and give it to the model. Then this message gets no turn of its
 * own.
 */
export class ChatTurns {
  running: RunningTurn | null = null;
  private waiting: WaitingTurn[] = [];
  private announcing?: NodeJS.Timeout;
  private isAnnounced = false;

  constructor(private readonly listener: ChatTurnsListener) {}

  get isOver(): boolean {
    return this.running === null && this.waiting.length === 0;
  }

  get queue(): QueuedMessage[] {
    return this.waiting.map(({ token, prompt, progress, isHeld }) => ({
      queueId: token,
      prompt,
      status: progress === "given" ? "sending" : "queued",
      ...(progress === "entering" && { isEntering: true }),
      ...(isHeld && { isHeld }),
    }));
  }

  /** Adds a turn to the queue. Resolves when the turn may begin. */
  reserve(turn: ReservedTurn, prompt: string): Promise<void> {
    return new Promise((admit, withdraw) => {
      // If two turns had the same token, `release` couldn't tell them apart.
      const isKnown = [this.running, ...this.waiting].some((known) => known?.token === turn.token);
      if (isKnown) return withdraw(new Error("This turn was reserved already."));
      const waiting: WaitingTurn = { ...turn, prompt, progress: "waiting", admit, withdraw };
      if (!this.running) return this.listener.admitted(this.start(waiting));
      this.waiting.push(waiting);
      this.listener.queueChanged();
    });
  }

  private start(turn: WaitingTurn): RunningTurn {
    const { prompt: _p, progress: _progress, isHeld: _isHeld, admit, withdraw: _withdraw, ...rest } = turn;
    const running = { ...rest, startedAt: Date.now() };
    this.running = running;
    this.isAnnounced = false;
    this.announcing = setTimeout(() => {
      this.isAnnounced = true;
      this.listener.began(running);
    }, ANNOUNCE_AFTER_MS);
    admit();
    return running;
  }

  /** Ends a running turn, or removes a waiting one from the queue. */
  release(token: string): void {
    const ended = this.running;
    if (ended?.token !== token) return void this.withdraw(token);
    clearTimeout(this.announcing);
    const wasAnnounced = this.isAnnounced;
    this.running = null;
    const next = this.waiting.find(({ isHeld }) => !isHeld);
    if (next) {
      this.waiting = this.waiting.filter((turn) => turn !== next);
      this.start(next);
      this.listener.queueChanged();
    }
    this.listener.ended(ended, wasAnnounced, this.running);
    if (this.running) this.listener.admitted(this.running);
  }

  setProgress(token: string, progress: Progress): void {
    const turn = this.waiting.find((waiting) => waiting.token === token);
    if (!turn) return;
    turn.progress = progress;
    if (progress === "done") this.withdraw(token);
    else this.listener.queueChanged();
  }

  /**
   * Removes a waiting message from the queue, unless the running turn has already given it to the model. Returns
   * whether it was removed.
   */
  takeBack(token: string): boolean {
    const turn = this.waiting.find((waiting) => waiting.token === token);
    return turn?.progress !== "given" && this.withdraw(token);
  }

  /**
   * Removes a waiting message from the queue, even if the running turn has already given it to the model. Returns
   * whether the message was still in the queue.
   */
  withdraw(token: string): boolean {
    const turn = this.waiting.find((waiting) => waiting.token === token);
    if (!turn) return false;
    this.waiting = this.waiting.filter((waiting) => waiting !== turn);
    if (turn.progress === "entering") this.listener.calledBack(token);
    turn.withdraw(new Error("AbortError: the message was taken back before its turn."));
    this.listener.queueChanged();
    return true;
  }

  /** Called when the user stops the chat. Waiting messages stay in the queue until the user sends them again. */
  hold(): void {
    for (const turn of this.waiting) turn.isHeld = true;
    this.listener.queueChanged();
  }

  /**
   * Makes a waiting message the chat's next turn. Returns false if the message wasn't waiting any more.
   *
   * If the user had stopped the chat, this message and those in `rest` no longer wait for the user.
   */
  moveToHead(token: string, rest: readonly string[] = []): boolean {
    const turn = this.waiting.find((waiting) => waiting.token === token);
    if (!turn) return false;
    for (const sent of this.waiting) if (sent === turn || rest.includes(sent.token)) sent.isHeld = undefined;
    const others = this.waiting.filter((waiting) => waiting !== turn);
    this.waiting = this.running ? [turn, ...others] : others;
    if (!this.running) this.start(turn);
    this.listener.queueChanged();
    if (this.running?.token === token) this.listener.admitted(this.running);
    return true;
  }

  tokensOf(pageId: string): { waiting: string[]; running: string[] } {
    const own = (turns: ReservedTurn[]) =>
      turns.filter(({ page }) => page.pageId === pageId).map(({ token }) => token);
    return { waiting: own(this.waiting), running: own(this.running ? [this.running] : []) };
  }
}
