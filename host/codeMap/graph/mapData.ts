/**
 * An edge is four numbers: source, target, kind and weight. All edges are in one array, which is quick to pass between
 * threads.
 */
export const EDGE_SIZE = 4;
export const EDGE_KINDS = ["imports", "calls", "uses-class"] as const;

/**
 * An area without inner areas is a component. Of the others, those at the top are domains, and the rest are subsystems.
 */
export const LEVELS = { domain: 0, subsystem: 1, component: 2, file: 3 };

export interface FileGraph {
  files: string[];
  /** the edges; their sources and targets are indexes in `files` */
  edges: Int32Array;
}

export interface Area {
  /** made from the files' paths, so that stored names and positions still fit after a rebuild */
  id: string;
  parentId: string | null;
  /** one of `LEVELS` */
  level: number;
  /** the area's name until a model has named it */
  label: string;
  fileCount: number;
  /** describes the area to the model that names it, by file paths and names of definitions, without other code */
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
