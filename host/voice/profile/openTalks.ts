import { createHash } from "node:crypto";
import { appendFile, mkdir, readdir, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { type CompanionHistory, type CompanionMessage, isRecord } from "../../../contract";
import { createQueues } from "../../async/inOrder";
import type { Settings } from "../../settings/openSettings";
import type { KnownProjects, Project } from "../../storage/knownProjects";
import { replaceFile } from "../../storage/replaceFile";

const MOST_MESSAGES = 500;
const MOST_PROJECTS = 20;
const PRIVATE = { mode: 0o600 };
/** earlier versions kept the conversations of all projects in this setting */
const FORMER_KEY = "companionSessions";

export type Talks = ReturnType<typeof openTalks>;

/**
 * What the user and the companion, an assistant to talk to, have said to each other. Each project has its own file, to
 * which each finished message is added.
 */
export function openTalks(
  folder: string,
  settings: Pick<Settings, "get" | "delete">,
  known: Pick<KnownProjects, "at">,
) {
  const inOrder = createQueues();
  /**
   * The time at which the user deleted a conversation. The key is the path of the conversation's file, or `undefined`
   * for all conversations. Messages from before that time aren't stored, even if they arrive later.
   */
  const forgottenAt = new Map<string | undefined, number>();
  const pathOf = (project: Project) =>
    join(folder, `${createHash("sha256").update(project.id).digest("hex").slice(0, 32)}.jsonl`);
  // The line break comes first, since a crash may have left an unfinished line at the end of the file.
  const lineOf = (entry: Partial<CompanionHistory>) => `\n${JSON.stringify(entry)}`;

  async function keepNewest(): Promise<void> {
    const names = await readdir(folder);
    if (names.length <= MOST_PROJECTS) return;
    const files = await Promise.all(
      names.map(async (name) => ({ path: join(folder, name), at: (await stat(join(folder, name))).mtimeMs })),
    );
    const old = files.sort((a, b) => b.at - a.at).slice(MOST_PROJECTS);
    await Promise.all(old.map(({ path }) => rm(path, { force: true })));
  }

  async function append(project: Project, entry: Partial<CompanionHistory>): Promise<void> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const path = pathOf(project);
    if (await stat(path).catch(() => undefined)) return appendFile(path, lineOf(entry), PRIVATE);
    // A new file is written completely or not at all. `takeOver` needs this, since it takes a file as proof that the
    // project's conversation was moved.
    await replaceFile(path, lineOf(entry), PRIVATE);
    await keepNewest();
  }

  let takenOver: Promise<void> | undefined;
  /** Moves the conversations that an earlier version kept in the settings into their own files. */
  async function takeOver(): Promise<void> {
    const former = settings.get(FORMER_KEY);
    if (former === undefined) return;
    const talks = isRecord(former) && isRecord(former.byProject) ? Object.entries(former.byProject) : [];
    const ended = (talk: unknown) => (isRecord(talk) && Number(talk.lastClosedAt)) || 0;
    // The oldest conversations come first, since `append` keeps only the newest files. A conversation that already has
    // a file is skipped: it was moved there before the program crashed.
    for (const [path, talk] of talks.sort(([, a], [, b]) => ended(a) - ended(b)))
      if (isRecord(talk) && !(await stat(pathOf(known.at(path))).catch(() => undefined)))
        await append(known.at(path), talk);
    await settings.delete(FORMER_KEY);
  }
  /** Runs steps one after another, so that nothing is written while conversations are being deleted. */
  const work = <Result>(step: () => Promise<Result>) =>
    inOrder("", async () => {
      takenOver ??= takeOver();
      await takenOver.catch((error) => {
        takenOver = undefined;
        console.error(error);
      });
      return step();
    });

  // Moves the old conversations out of the settings at once, since every window of Vantre loads all settings.
  void work(async () => {});

  async function read(project: Project): Promise<CompanionHistory> {
    const path = pathOf(project);
    const lines = (await readFile(path, "utf8").catch(() => "")).split("\n");
    const messages = new Map<string, CompanionMessage>();
    const history: CompanionHistory = { messages: [], recap: "" };
    for (const line of lines) {
      const entry = readLine(line);
      for (const message of Array.isArray(entry.messages) ? entry.messages : [])
        if (isRecord(message) && typeof message.text === "string") messages.set(String(message.id), message);
      if (typeof entry.recap === "string") history.recap = entry.recap;
      history.tourOfferedAt ??= entry.tourOfferedAt;
    }
    history.messages = [...messages.values()].slice(-MOST_MESSAGES);
    if (lines.length > 2 * MOST_MESSAGES) await replaceFile(path, lineOf(history), PRIVATE);
    return history;
  }

  return {
    read: (project: Project) => work(() => read(project)),
    add: (project: Project, { messages = [], recap, tourOfferedAt }: Partial<CompanionHistory>) =>
      work(async () => {
        const since = Math.max(...[pathOf(project), undefined].map((scope) => forgottenAt.get(scope) ?? 0));
        const known = messages.filter(({ createdAt }) => createdAt > since);
        if (known.length > 0 || recap !== undefined || tourOfferedAt)
          await append(project, { messages: known, recap, tourOfferedAt });
      }),
    clear: (project: Project) =>
      work(async () => {
        forgottenAt.set(pathOf(project), Date.now());
        await rm(pathOf(project), { force: true });
      }),
    forget: () =>
      work(async () => {
        forgottenAt.set(undefined, Date.now());
        await settings.delete(FORMER_KEY);
        await rm(folder, { recursive: true, force: true });
      }),
  };
}

function readLine(line: string): Partial<CompanionHistory> {
  try {
    const entry = JSON.parse(line);
    return isRecord(entry) ? entry : {};
  } catch {
    return {};
  }
}
