import type { SessionEvent } from "../../contract";
import type { Caller } from "../channels";
import type { Windows } from "../windows/windows";

/**
 * Knows which pages show a chat, and sends them events about it. A page is one loaded window of Vantre. The events are
 * numbered. A page ignores an event that it has already had.
 */
export class Watchers {
  /** the pages that show each chat; a page with two views of the chat is listed twice */
  private readonly pages = new Map<string, Caller[]>();
  private readonly lastNumbers = new Map<string, number>();

  constructor(private readonly windows: Pick<Windows, "send">) {}

  add(page: Caller, chatId: string): void {
    this.pages.set(chatId, [...(this.pages.get(chatId) ?? []), page]);
  }

  remove(page: Caller, chatId: string): void {
    const pages = this.pages.get(chatId) ?? [];
    const index = pages.findIndex(({ pageId }) => pageId === page.pageId);
    this.keep(chatId, pages.toSpliced(index, index < 0 ? 0 : 1));
  }

  removePage({ pageId }: Caller): void {
    for (const [chatId, pages] of this.pages)
      this.keep(
        chatId,
        pages.filter((page) => page.pageId !== pageId),
      );
  }

  private keep(chatId: string, pages: Caller[]): void {
    if (pages.length) this.pages.set(chatId, pages);
    else this.pages.delete(chatId);
  }

  /** The pages that show the chat, each once. */
  of(chatId: string): Caller[] {
    return [...new Map((this.pages.get(chatId) ?? []).map((page) => [page.pageId, page])).values()];
  }

  tell(chatId: string, event: SessionEvent, except?: Caller): void {
    const pages = this.of(chatId).filter(({ pageId }) => pageId !== except?.pageId);
    if (!pages.length) return;
    const seq = this.nextNumber(chatId);
    for (const page of pages) this.windows.send(page, "remote-session:event", { chatId, seq, event });
  }

  /** Sends an event to a single page, which accepts it whatever its number is. */
  resync(page: Caller, chatId: string, event: SessionEvent): void {
    const seq = this.nextNumber(chatId);
    this.windows.send(page, "remote-session:event", { chatId, seq, resync: true, event });
  }

  /** Returns the chat's next event number. It comes from the clock, so that it keeps growing after a restart. */
  private nextNumber(chatId: string): number {
    const next = Math.max((this.lastNumbers.get(chatId) ?? 0) + 1, Date.now());
    this.lastNumbers.set(chatId, next);
    return next;
  }
}
