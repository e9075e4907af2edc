/** An edge is four numbers: source, target, kind and weight. All are in one array, which threads exchange quickly. */
export const EDGE_SIZE = 4;
export const EDGE_KINDS = ["imports", "calls", "uses-class"] as const;

/**
 * Areas that hold no other areas are components. Of the rest, those at the top are domains, and those between are
 * subsystems.
 */
export const LEVELS = { domain: 0, subsystem: 1, component: 2, file: 3 };

export interface FileGraph {
  files: string[];
  /** the edges; their sources and targets are indexes in `files` */
  edges: Int32Array;
}

export interface Area {
  /** made from the files' paths, so that names and positions still fit after a rebuild */
  id: string;
  parentId: string | null;
  /** one of `LEVELS` */
  level: number;
  /** the area's name until a model has named it */
  label: string;
  fileCount: number;
  /** the description that a model gets to name the area: paths and the main names, never the files' contents */
  brief: string;
}

export interface MapData extends FileGraph {
  /** each area comes before the areas inside it */
  areas: Area[];
  /** for each file, the index in `areas` of its area; -1 if it lies in none */
  fileAreas: Int32Array;
  /** a hash of the files, areas and edges, to notice changes */
  digest: string;
}

export function addTo<Key, Value>(lists: Map<Key, Value[]>, key: Key, value: Value): void {
  const list = lists.get(key);
  if (list) list.push(value);
  else lists.set(key, [value]);
}
