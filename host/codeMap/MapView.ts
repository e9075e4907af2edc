import { join, posix } from "node:path";
import type { CodeMapEdge, CodeMapNode, CodeMapViewMode } from "../../contract";
import { type Area, addTo, EDGE_KINDS, EDGE_SIZE, LEVELS, type MapData } from "./graph/mapData";
import type { Names } from "./naming/nameAreas";

const FILE = "file:";

export const fileId = (path: string): string => FILE + path;

/** A finished code map, as a tree. Its nodes are source files and areas. An area is a named group of related files. */
export class MapView {
  readonly areas = new Map<string, Area>();
  /** the ids of the nodes in each area, by the area's id; nodes that are in no area have the key null */
  readonly members = new Map<string | null, string[]>();
  private readonly files = new Map<string, number>();

  constructor(
    readonly data: MapData,
    readonly names: Names,
  ) {
    for (const area of data.areas) {
      this.areas.set(area.id, area);
      addTo(this.members, area.parentId, area.id);
    }
    data.files.forEach((path, file) => {
      const id = fileId(path);
      this.files.set(id, file);
      addTo(this.members, this.areaOf(file), id);
    });
  }

  areaOf = (file: number): string | null => this.data.areas[this.data.fileAreas[file]]?.id ?? null;

  pathOf = (id: string): string | undefined => (this.files.has(id) ? id.slice(FILE.length) : undefined);

  labelOf = (id: string): string =>
    this.names[id]?.name || this.areas.get(id)?.label || posix.basename(id.slice(FILE.length));

  sizeOf = (id: string): number => this.areas.get(id)?.fileCount ?? 1;

  parentOf(id: string): string | null {
    const file = this.files.get(id);
    return file === undefined ? (this.areas.get(id)?.parentId ?? null) : this.areaOf(file);
  }

  /** Returns the ids of all areas that contain a node, from the top down, and then the node's own id. */
  wayTo(id: string | null): string[] {
    return id === null ? [] : [...this.wayTo(this.parentOf(id)), id];
  }

  filesIn(id: string | null, found: number[] = []): number[] {
    const file = id === null ? undefined : this.files.get(id);
    if (file !== undefined) found.push(file);
    else for (const member of this.members.get(id) ?? []) this.filesIn(member, found);
    return found;
  }

  /** Describes a node for a window of Vantre. `project` is the project's path as the window knows it. */
  nodeOf(id: string, project: string): CodeMapNode {
    const area = this.areas.get(id);
    const node = {
      id,
      label: this.labelOf(id),
      parentId: this.parentOf(id),
      memberFileCount: this.sizeOf(id),
    };
    return area
      ? { ...node, kind: "area", level: area.level, description: this.names[id]?.description }
      : { ...node, kind: "file", level: LEVELS.file, filePath: join(project, id.slice(FILE.length)) };
  }

  /**
   * Files are linked if one uses the other. This combines the links between files into edges between the given nodes.
   * `standsFor` lists the areas and files that count as part of a node. Only edges that touch one of the first `inner`
   * nodes are returned.
   */
  edgesAmong(
    nodes: [id: string, standsFor: string[]][],
    mode: CodeMapViewMode,
    inner = nodes.length,
  ): CodeMapEdge[] {
    const { edges, files } = this.data;
    const owners = new Int32Array(files.length).fill(-1);
    nodes.forEach(([, standsFor], owner) => {
      for (const id of standsFor) for (const file of this.filesIn(id)) owners[file] = owner;
    });
    const sums = new Map<number, CodeMapEdge>();
    for (let at = 0; at < edges.length; at += EDGE_SIZE) {
      const source = owners[edges[at]];
      const target = owners[edges[at + 1]];
      if (source === target || source < 0 || target < 0 || (source >= inner && target >= inner)) continue;
      const kind = mode === "dataflow" ? edges[at + 2] : 0;
      const key = (source * nodes.length + target) * EDGE_KINDS.length + kind;
      const sum = sums.get(key);
      if (sum) sum.weight += edges[at + 3];
      else
        sums.set(key, {
          source: nodes[source][0],
          target: nodes[target][0],
          kind: mode === "dataflow" ? EDGE_KINDS[kind] : "uses",
          weight: edges[at + 3],
        });
    }
    return [...sums.values()];
  }
}
