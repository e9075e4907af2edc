/** An edge is four numbers: source, target, kind, weight. All lie in one array, which threads exchange at no cost. */
export const EDGE_SIZE = 4;
export const EDGE_KINDS = ["imports", "calls", "uses-class"] as const;

export interface FileGraph {
  files: string[];
  /** their sources and targets are indexes in `files` */
  edges: Int32Array;
}

export interface Area {
  /** made from paths, so that names and positions outlive a rebuild */
  id: string;
  parentId: string | null;
  level: number;
  /** what it's called until a model has named it */
  label: string;
  fileCount: number;
  /** what a model is told about it: paths and the main names, never contents */
  brief: string;
}

export interface MapData extends FileGraph {
  /** each area stands before those inside it */
  areas: Area[];
  /** for each file, the index in `areas` of its area; -1 if it lies in none */
  fileAreas: Int32Array;
  /** differs whenever the drawn map would */
  digest: string;
}

export function addTo<Key, Value>(lists: Map<Key, Value[]>, key: Key, value: Value): void {
  const list = lists.get(key);
  if (list) list.push(value);
  else lists.set(key, [value]);
}
