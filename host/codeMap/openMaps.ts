/**
 * A code map shows which files of a project use each other, grouped into areas. To build it, `runBuild.ts` reads the
 * project's files (`sources/`), finds the links between them and groups them (`graph/`), and lets a model name the
 * areas (`naming/`).
 *
 * Threads do the slow steps and store their results, so that a stopped build can be continued.
 */
import { constants } from "node:fs";
import { access, mkdir } from "node:fs/promises";
import { extname, relative, sep } from "node:path";
import { type CodeMapCode, LogCategory } from "../../contract";
import type { Caller, RequestHandlers } from "../channels";
import type { ProjectFolders } from "../files/project/projectFolders";
import type { Windows } from "../windows/windows";
import { mapReader } from "./mapReader";
import { describeNode } from "./naming/describeNode";
import { findNamingModel } from "./naming/namingModel";
import { openSpending } from "./naming/spending";
import { ProjectMap } from "./ProjectMap";
import { projectFocus } from "./projectFocus";
import { type MapServices, placeOf } from "./services";
import { isSourceName } from "./sources/isSource";

interface Services extends MapServices {
  windows: Windows;
  folders: ProjectFolders;
}

type MapHandlers = Pick<RequestHandlers, Extract<keyof RequestHandlers, `code-map:${string}`>>;

const NO_GRAPH = { nodes: [], edges: [] };

/**
 * Opens the spending store once, so the maps of all projects add to the same daily sum. The
 * handlers share the three tables below, which live as long as the host uses these handlers.
 */
export async function openMaps(services: Services): Promise<MapHandlers> {
  const { windows, folders, dataDir, threads, log } = services;
  const spending = await openSpending(dataDir);
  // Holds promises instead of finished maps, so that requests that come while a map is still
  // opening wait for the same `ProjectMap`. Two maps for one root would write to the same store.
  const byRoot = new Map<string, Promise<ProjectMap>>();
  /** The same maps. Here, the key is the path with which Vantre's windows name the project. */
  const byPath = new Map<string, ProjectMap>();
  // The key is the id of a page. A page counts as a viewer of one project at a time, the one whose
  // status it last asked for.
  const viewers = new Map<string, { page: Caller; project: string }>();

  // Gives either a map with its project or a code that says why there is none. Without a path, it
  // takes the caller's current project. A path that was opened before is answered from `byPath`; a
  // new path can still lead to a map that is already in `byRoot`.
  async function find(caller: Caller, path?: string) {
    const refusal = (code: CodeMapCode) => ({ code, map: undefined, project: undefined });
    const project = path ?? folders.current(caller);
    if (!project) return refusal("NO_PROJECT");
    const known = byPath.get(project);
    if (known) return { map: known, project, code: undefined };
    const place = await placeOf(services, services.known.at(project)).catch(() => null);
    if (!place) return refusal("NO_PROJECT");
    try {
      await mkdir(place.store, { recursive: true });
      await access(place.store, constants.W_OK);
      const opening = byRoot.get(place.root) ?? ProjectMap.open(services, spending, place);
      byRoot.set(place.root, opening);
      const map = await opening;
      // This is set again when another path leads to the same map. Nothing is lost, since the
      // function looks up the viewers and paths at each call. If two windows show one root under
      // two paths, each gets the status with its own path as `projectRoot`.
      map.onStatus = (status) => {
        for (const { page, project } of viewers.values())
          if (byPath.get(project) === map)
            windows.send(page, "code-map:status-changed", { ...status, projectRoot: project });
      };
      byPath.set(project, map);
      return { map, project, code: undefined };
    } catch (error) {
      // A rejected promise that stayed here would make each later request for this root fail too.
      // Without it, the next request tries again.
      byRoot.delete(place.root);
      log.warn(LogCategory.GRAPH, "The map of {} can't be opened: {}", project, error);
      return refusal("DB_UNAVAILABLE");
    }
  }

  // Gives undefined if there is no map or it has no view yet, and the handlers then answer with
  // something empty. The reader is made for each request, so it works on the view that the map has
  // at that moment.
  async function readerOf(caller: Caller) {
    const { map, project } = await find(caller);
    return map?.view && { map, ...mapReader(map.view, project) };
  }

  async function start(caller: Caller, path: string | undefined, how: "rebuild" | "resume") {
    const found = await find(caller, path);
    // `rebuild` and `resume` return a code if they can't start, and nothing if they do.
    const code = found.map ? found.map[how]() : found.code;
    return code ? { started: false, code } : { started: true };
  }

  windows.onPageGone(({ pageId }) => viewers.delete(pageId));
  // A project's files are only watched while a window shows the project. So when a window opens a project, any of its
  // files may have changed.
  folders.onPageProject((_page, project) => byPath.get(project ?? "")?.noteChanges([]));
  folders.onChanges((project, changes) => {
    const map = byPath.get(project);
    if (!map) return;
    // The map gets paths relative to the project with "/" on each platform, so `src\a.ts` on
    // Windows becomes `src/a.ts`.
    const paths = changes?.map(({ path }) => relative(project, path).replaceAll(sep, "/"));
    const sources = paths?.filter(isSourceName) ?? [];
    // A path without an extension can be a folder or a .gitignore file. Both can add or remove source files.
    if (!paths || sources.length > 0 || paths.some((path) => !extname(path))) map.noteChanges(sources);
  });

  return {
    "code-map:status": async (page, { projectPath }) => {
      const { map, project } = await find(page, projectPath);
      if (!map) return null;
      // A page gets status messages only once it has asked for the status. It's added before
      // `show` is called, so it doesn't miss a change that this call sets off.
      viewers.set(page.pageId, { page, project });
      map.show();
      return { ...map.status(), projectRoot: project };
    },
    "code-map:rebuild": (caller, { projectPath }) => start(caller, projectPath, "rebuild"),
    "code-map:resume": (caller, { projectPath }) => start(caller, projectPath, "resume"),
    "code-map:stop": async (caller, { projectPath }) => {
      const { map, code } = await find(caller, projectPath);
      return (await map?.stop())
        ? { stopped: true }
        : { stopped: false, code, message: "No build is running." };
    },
    "code-map:can-curate": async () => {
      // This can take more than ten seconds: up to 10 for the list of models after a start, then
      // up to 1.5 for a local server to answer.
      const { preset, unusable = null } = await findNamingModel(services);
      return { available: Boolean(preset), unusableHelper: unusable };
    },

    "code-map:project": async (caller, { projectPath, focusId = null, viewMode: mode = "architecture" }) => {
      const { map, project, code } = await find(caller, projectPath);
      if (!map) return { code };
      // A map that hasn't been built yet isn't an error, so the window gets an empty graph without
      // a code.
      if (!map.view) return { focusId: null, breadcrumb: [], ...NO_GRAPH };
      return projectFocus(map.view, { focusId, mode, project, positions: map.stored.positions.content });
    },
    "code-map:save-positions": async (caller, { positions }) => {
      const stored = (await find(caller)).map?.stored.positions;
      if (!stored) return;
      for (const { focusId, nodeId, x, y } of positions)
        if (Number.isFinite(x) && Number.isFinite(y))
          stored.content[focusId ?? ""] = { ...stored.content[focusId ?? ""], [nodeId]: { x, y } };
      await stored.save();
    },
    "code-map:describe-node": async (caller, { nodeId }) => {
      // `describeNode` passes only the text, so `done` is false for each partial answer.
      const tell = (text: string, done = false) =>
        windows.send(caller, "code-map:node-description", { nodeId, text, done });
      const { map } = await find(caller);
      const described = map && describeNode(services, map, nodeId, tell);
      const text =
        (await described?.catch((error) => log.warn(LogCategory.GRAPH, "No description: {}", error))) ?? "";
      // This is also sent if the description failed or is empty, since only `done` tells the
      // window that no more text will come.
      tell(text, true);
      return { ok: text !== "", text };
    },

    "code-map:constellation": async (caller) => (await readerOf(caller))?.constellation() ?? NO_GRAPH,
    "code-map:export": async (caller) => (await readerOf(caller))?.whole() ?? NO_GRAPH,
    "code-map:component-files": async (caller, { componentId }) =>
      (await readerOf(caller))?.componentFiles(componentId) ?? [],
    "code-map:component-graph": async (caller, { componentId }) =>
      (await readerOf(caller))?.componentGraph(componentId) ?? NO_GRAPH,
    "code-map:changed-components": async (caller) => {
      const reader = await readerOf(caller);
      return reader?.componentsWith(reader.map.changed) ?? [];
    },
    "code-map:search": async (caller, { query, limit = 50 }) => {
      const reader = await readerOf(caller);
      return reader?.search(threads, reader.map.place.store, query, limit) ?? [];
    },
  };
}
