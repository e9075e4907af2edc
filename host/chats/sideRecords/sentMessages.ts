import { join } from "node:path";
import type { SentDraft } from "../../../contract";
import type { Caller } from "../../channels";
import type { Seal } from "../../storage/seals";
import type { ChatFolder } from "../chatFolder";
import type { SideRecords } from "./sideRecords";

export const SENT_FILE = "sent.json";

interface Sent {
  id: string;
  draft: SentDraft;
  /** the page that sees to it */
  pageId: string;
}

interface Services {
  records: SideRecords;
  folder(project: string, chatId: string): ChatFolder;
  seal(project: string, chatId: string): Seal;
}

/**
 * What users have sent, from that moment until it's in the chat: meanwhile it may wait for another turn, or for a
 * summary to make room. A page that goes before leaves it here, and the chat's composer gets it back.
 */
export class SentMessages {
  /** by the chat's record */
  private readonly lists = new Map<string, Promise<Sent[]>>();

  constructor(private readonly services: Services) {}

  /** Resolves when the message is on the disk. */
  keep(project: string, chatId: string, id: string, draft: SentDraft, { pageId }: Caller): Promise<void> {
    return this.change(project, chatId, (list) => [
      ...list.filter((one) => one.id !== id),
      { id, draft, pageId },
    ]);
  }

  /** The messages are in the chat, or back in its composer. Answers those that were kept. */
  async drop(project: string, chatId: string, ids: readonly string[]): Promise<SentDraft[]> {
    const kept = (await this.read(project, chatId)).filter(({ id }) => ids.includes(id));
    if (kept.length > 0)
      await this.change(project, chatId, (list) => list.filter(({ id }) => !ids.includes(id)));
    return kept.map(({ draft }) => draft);
  }

  async find(project: string, chatId: string, id: string): Promise<SentDraft | undefined> {
    return (await this.read(project, chatId)).find((one) => one.id === id)?.draft;
  }

  async isWaiting(project: string, chatId: string): Promise<boolean> {
    return (await this.read(project, chatId)).length > 0;
  }

  /** Another window can have sent the same draft. */
  async hasAttachment(project: string, chatId: string, mediaRef: string): Promise<boolean> {
    const waiting = await this.read(project, chatId);
    return JSON.stringify(waiting.map(({ draft }) => draft.attachments)).includes(`"${mediaRef}"`);
  }

  /**
   * Hands what pages have left behind over to this one. It drops each message once that stands in its composer;
   * if it goes before, the next page gets them.
   */
  async take(
    project: string,
    chatId: string,
    { pageId }: Caller,
    isThere: (pageId: string) => boolean,
  ): Promise<Sent[]> {
    const left: Sent[] = [];
    await this.change(project, chatId, (list) => {
      left.push(...list.filter((one) => !isThere(one.pageId)));
      return left.length > 0 ? list.map((one) => (left.includes(one) ? { ...one, pageId } : one)) : list;
    });
    return left;
  }

  /** `parent` has another name now. */
  leave(parent: string): void {
    for (const path of this.lists.keys()) if (path.startsWith(join(parent, "/"))) this.lists.delete(path);
  }

  private pathOf = (project: string, chatId: string) =>
    join(this.services.folder(project, chatId).path, "records", SENT_FILE);

  private sealOf(project: string, chatId: string): Seal {
    const { make, fits } = this.services.seal(project, chatId);
    // Earlier versions sealed it under another name.
    return { make, fits: (seal, name, text) => fits(seal, name, text) || fits(seal, "sent", text) };
  }

  private read(project: string, chatId: string): Promise<Sent[]> {
    const path = this.pathOf(project, chatId);
    const known = this.lists.get(path);
    if (known) return known;
    // What came with a folder isn't the user's own, and a careless Enter would send it.
    const stored = this.services.records
      .readSealed(path, this.sealOf(project, chatId))
      .then(({ value, isOwn }) => (isOwn && Array.isArray(value) ? value : []));
    this.lists.set(path, stored);
    return stored;
  }

  private async change(project: string, chatId: string, edit: (list: Sent[]) => Sent[]): Promise<void> {
    const path = this.pathOf(project, chatId);
    const before = this.read(project, chatId);
    const next = before.then(edit);
    this.lists.set(path, next);
    const [old, list] = await Promise.all([before, next]);
    if (old !== list)
      await this.services.records.write(path, list.length > 0 ? list : null, this.sealOf(project, chatId));
  }
}
