import { basename } from "node:path";
import { type EventChannel, type Events, hostText, type McpRoot, type McpServer } from "../../contract";
import { writtenPath } from "../disk/writtenPath";
import type { LocalServers } from "../models/localServers";
import type { Project } from "../storage/knownProjects";
import { createPathWatch } from "../storage/watchPaths";
import { projectFileOf, readProjectFile } from "./config/projectFile";
import type { ServerEntry } from "./config/serverEntry";
import type { ServerStore } from "./config/serverStore";
import { Connection } from "./connection";

export interface ProjectServerNeeds {
  store: ServerStore;
  /** the working folder of servers that mustn't start among a project's files */
  neutralDir: string;
  openSignIn(address: string): Promise<void>;
  localServers: LocalServers;
  /** the project's own folder, and those that the user allowed in addition */
  allowedDirectories(project: Project): Promise<string[]>;
  /** the `ownerKey` of each server that the user knows not to run, in any project */
  toldFailures: Set<string>;
  /** sends an event to the Vantre windows that show the project; returns false if there are none */
  tell<C extends EventChannel>(channel: C, ...args: Parameters<Events[C]>): boolean;
}

/** The subjects of notices. A new notice replaces the earlier one on the same subject. */
const BROKEN_FILE = "broken .mcp.json";
const NEW_ENTRIES = "new entries of .mcp.json";
const failureOf = ({ name }: ServerEntry) => `failed MCP server ${name}`;

const LISTS = ["tools", "resources", "prompts"] as const;

const isSame = (a: ServerEntry, b: ServerEntry) =>
  a.scope === b.scope && a.hash === b.hash && a.state === b.state;

/**
 * The MCP servers that are configured for one project. A server is restarted when its configuration changes.
 * Without a project, no server starts by itself.
 */
export class ProjectServers {
  /** resolves when the configuration has been read and its servers are starting */
  loaded: Promise<void>;
  private connections = new Map<string, Connection>();
  private projectFile: Record<string, unknown> = {};
  private addedRoots: McpRoot[] = [];
  /** why the project's .mcp.json can't be read; empty if it can */
  fileFault = "";
  /** whether the windows show a notice about servers that wait for the user's approval */
  private showsNews = false;
  private readonly toldLists = new Map<string, string>();
  private isClosed = false;
  /** the project's folder when the servers were started; it may be renamed while they run */
  readonly folder: string | undefined;
  private readonly watch = createPathWatch(() => this.reload());

  constructor(
    readonly project: Project | null,
    private readonly needs: ProjectServerNeeds,
  ) {
    this.folder = project?.folder;
    this.loaded = this.watch.set(project ? [projectFileOf(project.folder)] : []).then(() => this.load());
  }

  all = (): Connection[] => [...this.connections.values()];
  find = (name: string): Connection | undefined => this.connections.get(name);
  records = (): Record<string, McpServer> =>
    Object.fromEntries(this.all().map(({ record }) => [record.name, record]));

  get(name: string): Connection {
    const connection = this.find(name);
    if (!connection) throw new Error(`There is no MCP server named "${name}".`);
    return connection;
  }

  /** Connects failed servers again and returns them. `onlyLost`: only those that failed while they were in use. */
  tryAgain({ onlyLost = false } = {}): Connection[] {
    const failed = this.all().filter((one) => one.record.status === "error" && (one.isLost || !onlyLost));
    for (const one of failed) one.connect();
    return failed;
  }

  /**
   * Reads the configuration again, and restarts the servers whose entry has changed. `restart` is the `ownerKey` of one
   * server, which consists of its scope, project and name. This server restarts in any case, since its secrets may have
   * changed.
   */
  reload(restart?: string): Promise<void> {
    this.loaded = this.loaded.then(() => this.load(restart));
    return this.loaded;
  }

  private async load(restart?: string): Promise<void> {
    await this.readFile();
    if (this.isClosed) return;
    const { store, neutralDir, openSignIn, localServers, tell } = this.needs;
    const old = this.connections;
    const needs = {
      store,
      neutralDir,
      openSignIn,
      localServers,
      roots: () => this.roots(),
      changed: (one: Connection) => this.changed(one),
    };
    this.connections = new Map(
      store.entries(this.project, this.projectFile).map((entry) => {
        const known = old.get(entry.name);
        const stays = known && isSame(known.entry, entry) && store.ownerKey(entry) !== restart;
        return [entry.name, stays ? known : new Connection(entry, needs)];
      }),
    );
    for (const [name, connection] of old) {
      if (this.find(name) === connection) continue;
      connection.stop();
      this.forgetFailure(connection);
    }
    for (const [name, connection] of this.connections)
      if (old.get(name) !== connection && this.project) connection.connect();
    tell("mcp:servers-changed", this.records());
    this.tellOfLists();
    this.tellOfUnapproved();
  }

  /** If the project's .mcp.json is broken, its last valid content stays in use. */
  private async readFile(): Promise<void> {
    if (!this.project) return;
    try {
      this.projectFile = await readProjectFile(this.project.folder);
      if (this.fileFault) this.needs.tell("host:notice", { text: "", about: BROKEN_FILE });
      this.fileFault = "";
    } catch (error) {
      const { message: text } = error as Error;
      if (text !== this.fileFault) this.needs.tell("host:notice", { text, about: BROKEN_FILE });
      this.fileFault = text;
    }
  }

  /** Notifies the user of servers that wait for approval, once for each new or changed entry. */
  private tellOfUnapproved(): void {
    const { store, tell } = this.needs;
    const unapproved = this.all().flatMap(({ entry }) => (entry.state === "unapproved" ? entry : []));
    if (this.showsNews && !unapproved.length) tell("host:notice", { text: "", about: NEW_ENTRIES });
    this.showsNews &&= unapproved.length > 0;
    const news = unapproved.filter(store.isNews);
    if (!news.length) return;
    const names = news
      .map(({ name }) => name)
      .join(", ")
      .slice(0, 200);
    this.showsNews = tell("host:notice", {
      text: hostText("newMcpServers", { names }),
      about: NEW_ENTRIES,
    });
    if (this.showsNews) store.noteTold(news);
  }

  private changed(connection: Connection): void {
    if (this.find(connection.entry.name) !== connection) return;
    this.needs.tell("mcp:server-changed", connection.entry.name, connection.record);
    this.tellOfLists();
    if (connection.record.status === "ready") this.forgetFailure(connection);
    if (connection.record.status === "error") this.tellOfFailure(connection);
  }

  /** Notifies the user of a server that doesn't start: once, until it has worked or its configuration was changed. */
  private tellOfFailure(connection: Connection): void {
    const { entry, isLost, isWantedByUser } = connection;
    const { store, toldFailures, tell } = this.needs;
    // A lost server is started again when it's needed next.
    if (isLost || toldFailures.has(store.ownerKey(entry))) return;
    const text = hostText("mcpServerFailed", { name: entry.name });
    if (isWantedByUser || tell("host:notice", { text, about: failureOf(entry) }))
      toldFailures.add(store.ownerKey(entry));
  }

  private forgetFailure({ entry }: Connection): void {
    const { store, toldFailures, tell } = this.needs;
    if (toldFailures.delete(store.ownerKey(entry)))
      tell("host:notice", { text: "", about: failureOf(entry) });
  }

  private tellOfLists(): void {
    for (const list of LISTS) {
      const now = this.all()
        .map(({ record }) => (record[list].length ? JSON.stringify([record.name, record[list]]) : ""))
        .join("");
      if (now !== (this.toldLists.get(list) ?? "")) this.needs.tell(`mcp:${list}-changed`);
      this.toldLists.set(list, now);
    }
  }

  /** The folders in which the MCP servers are told to work. MCP calls these folders "roots". */
  async roots(): Promise<McpRoot[]> {
    const allowed = this.project ? await this.needs.allowedDirectories(this.project) : [];
    const paths = allowed.map((folder) => writtenPath("", folder));
    const added = this.addedRoots.filter(({ path }) => !paths.includes(path));
    return [...paths.map((path) => ({ path, name: basename(path) })), ...added];
  }

  async changeRoots(edit: (added: McpRoot[]) => McpRoot[] = (added) => added): Promise<void> {
    const roots = edit(this.addedRoots);
    if (!Array.isArray(roots) || roots.some((root) => typeof root?.path !== "string"))
      throw new Error("A root needs a path.");
    this.addedRoots = roots;
    for (const connection of this.all()) connection.tellRootsChanged();
    this.needs.tell("mcp:roots-changed", await this.roots());
  }

  async close(): Promise<void> {
    this.isClosed = true;
    await Promise.all([this.watch.set([]), ...this.all().map((connection) => connection.stop())]);
  }
}
