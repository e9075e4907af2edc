/*
 * Translates questions about a map into lookups in the view and returns nodes and edges for
 * display. Most answers collect ids first and then turn them into nodes, while the search also
 * asks a thread for matching definitions.
 */
import type { CodeMapGraph, CodeMapHit, CodeMapNode } from "../../contract";
import type { Threads } from "../threads/threads";
import { LEVELS } from "./graph/mapData";
import { fileId, type MapView } from "./MapView";
import { codeMapTasks } from "./threadTasks";

/**
 * The code map shows the parts of a project and how they use each other. This answers the questions of Vantre's windows
 * about a map. `project` is the project's path as the window knows it.
 */
export function mapReader(view: MapView, project: string) {
  const nodeOf = (id: string) => view.nodeOf(id, project);
  const graphOf = (ids: string[]): CodeMapGraph => ({
    nodes: ids.map(nodeOf),
    edges: view.edgesAmong(
      ids.map((id) => [id, [id]]),
      "dataflow",
    ),
  });
  const filesOf = (id: string | null) => view.filesIn(id).map((file) => fileId(view.data.files[file]));
  const allIds = () => [...view.areas.keys(), ...filesOf(null)];
  return {
    constellation: () =>
      graphOf(view.data.areas.filter(({ level }) => level === LEVELS.component).map(({ id }) => id)),
    componentFiles: (id: string) => filesOf(id).map(nodeOf),
    componentGraph: (id: string) => graphOf(filesOf(id)),
    whole: () => graphOf(allIds()),
    // Files without a parent drop out, and an area that holds several of the paths appears once.
    componentsWith: (paths: Iterable<string>): CodeMapNode[] =>
      [...new Set([...paths].flatMap((path) => view.parentOf(fileId(path)) ?? []))].map(nodeOf),

    async search(threads: Threads, store: string, query: string, most: number): Promise<CodeMapHit[]> {
      const text = query.trim().toLowerCase();
      // Every label contains the empty text, so a blank query would otherwise match everything.
      if (!text) return [];
      const named = allIds().filter((id) =>
        `${view.labelOf(id)}\n${view.pathOf(id) ?? ""}`.toLowerCase().includes(text),
      );
      const defined = await threads.run(codeMapTasks.findDefinitions, store, text, most);
      // Definitions from files that the map doesn't know are dropped.
      const hits: CodeMapHit[] = [
        ...named.map((id) => ({ node: nodeOf(id) })),
        ...defined.flatMap(({ path, ...definition }) =>
          view.pathOf(fileId(path)) ? [{ node: nodeOf(fileId(path)), definition }] : [],
        ),
      ];
      const isExact = ({ node, definition }: CodeMapHit) =>
        Number((definition?.name ?? node.label).toLowerCase() === text);
      // Sorting comes before cutting, so an exact match found late survives. The sort is stable:
      // among equals, areas and files stay ahead of definitions.
      return hits.sort((a, b) => isExact(b) - isExact(a)).slice(0, most);
    },
  };
}
