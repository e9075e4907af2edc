/**
 * The code map shows how the files of a project use each other. An edge leads from one file to a file that it uses. It
 * consists of four numbers: source, target, kind and weight. The numbers of all edges are in one array, which can be
 * passed between threads quickly.
 */
export const EDGE_SIZE = 4;
export const EDGE_KINDS = ["imports", "calls", "uses-class"] as const;

/**
 * The files are grouped into areas, which can lie inside each other. An area that contains only files is a component.
 * Of the areas that contain others, the outermost are domains, and the rest are subsystems.
 */
export const LEVELS = { domain: 0, subsystem: 1, component: 2, file: 3 };

export interface FileGraph {
  files: string[];
  /** the edges; a source or target is the file's index in `files` */
  edges: Int32Array;
}

export interface Area {
  /**
   * Made from paths in the project, so the area has the same id when the map is built again. The name and positions
   * that are stored for the area are found by this id.
   */
  id: string;
  parentId: string | null;
  /** one of `LEVELS` */
  level: number;
  /** the name that the area has until a model has given it a better one */
  label: string;
  fileCount: number;
  /**
   * the description from which a model finds a name for the area; it holds the paths of files and the names of
   * definitions, but no other code
   */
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
