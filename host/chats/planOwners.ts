import type { Caller } from "../channels";

type Listener = (chatId: string, by?: Caller) => void;

/**
 * A chat can have a plan of tasks, which one of Vantre's windows carries out. This remembers which window that is. Only
 * this window may store the plan.
 */
export class PlanOwners {
  private readonly owners = new Map<string, Caller>();
  private readonly listeners: Listener[] = [];

  of(chatId: string): Caller | undefined {
    return this.owners.get(chatId);
  }

  isElsewhere({ windowId }: Caller, chatId: string): boolean {
    return (this.owners.get(chatId)?.windowId ?? windowId) !== windowId;
  }

  /** Makes the calling window run the plan. Returns false if another window already does. */
  claim(page: Caller, chatId: string): boolean {
    if (this.isElsewhere(page, chatId)) return false;
    this.owners.set(chatId, page);
    this.noteChange(chatId, page);
    return true;
  }

  release({ pageId }: Caller, chatId: string): void {
    const owner = this.owners.get(chatId);
    if (owner?.pageId !== pageId) return;
    this.owners.delete(chatId);
    this.noteChange(chatId, owner);
  }

  releaseAll(page: Caller): void {
    for (const chatId of this.owners.keys()) this.release(page, chatId);
  }

  noteChange(chatId: string, by?: Caller): void {
    for (const listener of this.listeners) listener(chatId, by);
  }

  onChange(listener: Listener): void {
    this.listeners.push(listener);
  }
}
