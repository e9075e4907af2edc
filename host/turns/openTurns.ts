/**
 * In a turn, a chat answers one message. Each chat runs one turn at a time, even if several of Vantre's windows show
 * it. Further turns wait in order.
 */

import type { PermissionResponse, TurnReservation } from "../../contract";
import type { Caller } from "../channels";
import type { Progress } from "../chats/unsentMessages";
import type { Project } from "../storage/knownProjects";
import type { Windows } from "../windows/windows";
import { ChatTurns } from "./chatTurns";
import type { RunningTurn, StopOptions, TurnListener, Turns } from "./turns";
import { Watchers } from "./watchers";

/**
 * Keeps one `ChatTurns` for each chat with turns, and turns its callbacks into listener calls,
 * events for the pages that show the chat, and broadcasts. An entry is made by the first `reserve`
 * and dropped when a turn ends and nothing waits. The other methods therefore treat a chat without
 * an entry as idle, and do nothing or return an empty result.
 */
export class OpenTurns implements Turns {
  readonly watchers: Watchers;
  private readonly chats = new Map<string, ChatTurns>();
  private readonly stopListeners: Parameters<Turns["onStop"]>[0][] = [];
  private readonly callBackListeners: Parameters<Turns["onCalledBack"]>[0][] = [];
  /**
   * A set, unlike the other listener lists, because the function returned by `onShown` must be
   * able to remove a listener.
   */
  private readonly shownListeners = new Set<(chatId: string) => void>();
  private readonly responseListeners: ((answer: PermissionResponse) => void)[] = [];

  private readonly turnListeners: TurnListener[] = [];

  constructor(private readonly windows: Pick<Windows, "broadcast" | "send">) {
    this.watchers = new Watchers(windows);
  }

  running(chatId: string): RunningTurn | null {
    return this.chats.get(chatId)?.running ?? null;
  }

  isRunningIn(project: Project): boolean {
    return [...this.chats.values()].some(({ running }) => running?.project.id === project.id);
  }

  get runningCount(): number {
    return [...this.chats.values()].filter(({ running }) => running).length;
  }

  /** how many running turns would end if this page (one loaded window) were closed */
  countOf({ pageId }: Caller): number {
    // A chat counts at most once, and waiting turns don't count.
    return [...this.chats.values()].filter(({ running }) => running?.page.pageId === pageId).length;
  }

  /** Resolves when the turn may begin. Rejects if the turn is taken back before that. */
  reserve(
    project: Project,
    { chatId, token, prompt, files = [], sentByUser }: Omit<TurnReservation, "cwd">,
    page: Caller,
  ): Promise<void> {
    const turns = this.chats.get(chatId) ?? this.open(chatId);
    // The second argument is only the text shown in the queue. A blank prompt with the files
    // `a.png` and `b.png` is shown as "a.png, b.png". `userPrompt` keeps the untrimmed text, and
    // is set only if the user sent the message.
    return turns.reserve(
      { chatId, token, project, page, ...(sentByUser && { userPrompt: prompt }) },
      prompt.trim() || files.join(", "),
    );
  }

  private open(chatId: string): ChatTurns {
    const turns = new ChatTurns({
      // Pages get the whole queue each time, not just the change.
      queueChanged: () => this.watchers.tell(chatId, this.queueOf(chatId)),
      calledBack: (token) => {
        for (const listener of this.callBackListeners) listener(chatId, token);
      },
      // `admitted` and `ended` are taken out of their listener and called without `this`, so a
      // listener can't rely on it.
      admitted: (turn) => {
        for (const { admitted } of this.turnListeners) admitted(turn);
      },
      // Every window learns that the chat is busy, but `turn-start` goes only to pages that show
      // the chat, without the one that runs the turn.
      began: ({ token, page }) => {
        this.windows.broadcast("chat:generating-changed", { chatId, isGenerating: true });
        const data = { source: "desktop", turnId: token };
        this.watchers.tell(chatId, { kind: "turn-start", data }, page);
      },
      // When this runs, `next` has already been started, so `running` returns it and no longer the
      // ended turn.
      ended: (turn, wasAnnounced, next) => {
        const { page } = turn;
        for (const { ended } of this.turnListeners) ended(turn);
        if (wasAnnounced)
          this.watchers.tell(chatId, { kind: "turn-end", data: { status: "completed" } }, page);
        // The chat goes straight on to its next turn, so it must not be reported as idle in
        // between.
        if (next) return;
        // Messages held after a stop give no `next`, but still wait. The chat is then idle, yet
        // its entry must stay, or these messages would be lost.
        if (turns.isOver) this.chats.delete(chatId);
        this.windows.broadcast("chat:generating-changed", { chatId, isGenerating: false });
      },
    });
    this.chats.set(chatId, turns);
    return turns;
  }

  /**
   * A token that is still waiting is withdrawn instead, which rejects its reservation. An unknown
   * token changes nothing.
   */
  release(chatId: string, token: string): void {
    this.chats.get(chatId)?.release(token);
  }

  takeBack(chatId: string, token: string): boolean {
    return this.chats.get(chatId)?.takeBack(token) ?? false;
  }

  /**
   * The progress "done" also removes the message from the queue and rejects its reservation, since
   * it needs no turn of its own any more.
   */
  setProgress(chatId: string, token: string, progress: Progress): void {
    this.chats.get(chatId)?.setProgress(token, progress);
  }

  onCalledBack(listener: Parameters<Turns["onCalledBack"]>[0]): void {
    this.callBackListeners.push(listener);
  }

  /**
   * Marks only the messages that wait now. The running turn goes on until it's released, and
   * messages reserved later aren't held.
   */
  hold(chatId: string): void {
    this.chats.get(chatId)?.hold();
  }

  moveToHead(chatId: string, token: string, rest?: readonly string[]): boolean {
    return this.chats.get(chatId)?.moveToHead(token, rest) ?? false;
  }

  /**
   * The page is added first, so a listener that asks for the chat's pages, or sends them an event,
   * already finds this one. It gets the queue at once, even an empty one.
   */
  watch(page: Caller, chatId: string): void {
    this.watchers.add(page, chatId);
    this.watchers.resync(page, chatId, this.queueOf(chatId));
    for (const listener of this.shownListeners) listener(chatId);
  }

  pagesThatShow(chatId: string): Caller[] {
    return this.watchers.of(chatId);
  }

  onShown(listener: (chatId: string) => void): () => void {
    this.shownListeners.add(listener);
    return () => this.shownListeners.delete(listener);
  }

  private queueOf(chatId: string) {
    return { kind: "queue" as const, data: { messages: this.chats.get(chatId)?.queue ?? [] } };
  }

  /** Removes all waiting turns of a deleted chat. Otherwise they would create the chat anew. */
  withdrawAll(chatId: string): void {
    // Uses `withdraw` and not `takeBack`, so that messages already given to the model are removed
    // too. The running turn isn't touched.
    const turns = this.chats.get(chatId);
    for (const { queueId } of turns?.queue ?? []) turns?.withdraw(queueId);
  }

  /**
   * Removes the waiting turns of a page that has lost its connection. The page's requests for these turns have failed,
   * so it would never carry them out.
   */
  withdrawWaiting({ pageId }: Caller): void {
    for (const turns of this.chats.values())
      for (const token of turns.tokensOf(pageId).waiting) turns.withdraw(token);
  }

  /**
   * The order matters. If page `a` runs turn 1 and waits with turn 2, releasing 1 first would
   * start 2 for a page that is gone. With 2 withdrawn before, the next turn belongs to another
   * page.
   */
  pageGone(page: Caller): void {
    this.watchers.removePage(page);
    this.withdrawWaiting(page);
    // The chats are copied, because `release` can delete an entry from the map during the loop.
    for (const turns of [...this.chats.values()])
      for (const token of turns.tokensOf(page.pageId).running) turns.release(token);
  }

  onTurn(listener: TurnListener): void {
    this.turnListeners.push(listener);
  }

  onStop(listener: Parameters<Turns["onStop"]>[0]): void {
    this.stopListeners.push(listener);
  }

  async stop(chatId: string, options: StopOptions): Promise<void> {
    const { by, keepBackgroundTasks } = options;
    const page = this.running(chatId)?.page;
    // Tells the page first. Otherwise it would take the unfinished answer for a complete one.
    if (page && page.pageId !== by?.pageId)
      this.windows.send(page, "chat:stopped", { chatId, keepBackgroundTasks });
    // The turn isn't released here; it stays the running one until `release` is called. The
    // promise waits for the listeners, and rejects if one of them fails.
    await Promise.all(this.stopListeners.map((listener) => listener(chatId, options)));
  }

  onPermissionResponse(listener: (answer: PermissionResponse) => void): void {
    this.responseListeners.push(listener);
  }

  respond(answer: PermissionResponse): void {
    for (const listener of this.responseListeners) listener(answer);
  }
}
