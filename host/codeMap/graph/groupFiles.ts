import { posix } from "node:path";
import Graph from "graphology";
import louvain from "graphology-communities-louvain";
import { addTo, EDGE_SIZE, type FileGraph } from "./mapData";

/** An area of the code map. `files` are positions in the graph's list of files. */
export interface Group {
  id: string;
  label: string;
  folder: string;
  groups: Group[];
  files: number[];
}

/** A folder with fewer files than this doesn't become an area. */
const FEWEST_FILES = 3;
/** On the first two levels of the map, an area with at most this many files isn't divided further. */
const SMALL_AREA = 12;
/**
 * On all deeper levels, an area with at most this many files isn't divided further. If more files than this lie
 * directly in one folder, they are divided into groups of files that use each other.
 */
const MOST_FILES = 40;
/** If an area would contain more areas than this, they are joined into groups whose files use each other. */
const MOST_SIBLINGS = 45;

export const allFilesOf = ({ groups, files }: Group): number[] => [...files, ...groups.flatMap(allFilesOf)];

/**
 * Divides a project's files into areas. Usually an area is a folder, since people know the folders of their project. If
 * a folder contains very many files or folders, those that use each other are grouped.
 */
export function groupFiles({ files: paths, edges }: FileGraph): Group {
  const neighbours = paths.map((): [file: number, weight: number][] => []);
  for (let at = 0; at < edges.length; at += EDGE_SIZE) {
    neighbours[edges[at]].push([edges[at + 1], edges[at + 3]]);
    neighbours[edges[at + 1]].push([edges[at], edges[at + 3]]);
  }

  function ofFolder(folder: string, files: number[], depth: number): Group {
    const group: Group = { id: `area:${folder}`, label: posix.basename(folder), folder, groups: [], files };
    if (depth > 0 && files.length <= (depth < 3 ? SMALL_AREA : MOST_FILES)) return group;
    const start = folder ? folder.length + 1 : 0;
    const below = new Map<string, number[]>();
    const loose: number[] = [];
    for (const file of files) {
      const end = paths[file].indexOf("/", start);
      if (end < 0) loose.push(file);
      else addTo(below, paths[file].slice(0, end), file);
    }
    if (below.size === 1 && loose.length === 0) return ofFolder([...below.keys()][0], files, depth);
    for (const [path, members] of below)
      if (members.length < FEWEST_FILES) loose.push(...members);
      else group.groups.push(ofFolder(path, members, depth + 1));
    if (group.groups.length > MOST_SIBLINGS) group.groups = groupSiblings(group);

    const parts = loose.length > MOST_FILES ? communities(loose, (file) => [file]) : [];
    if (parts.length > 1) group.groups.push(...parts.map((part) => groupWithoutFolder(group, [], part)));
    else if (group.groups.length > 0 && loose.length > FEWEST_FILES)
      group.groups.push({
        id: `files:${folder}`,
        label: `${group.label}/*`,
        folder,
        groups: [],
        files: loose,
      });
    else return { ...group, files: loose };
    return { ...group, files: [] };
  }

  function groupSiblings(parent: Group): Group[] {
    const parts = communities(parent.groups, allFilesOf);
    if (parts.length < 2) return parent.groups;
    return parts.map((part) => (part.length === 1 ? part[0] : groupWithoutFolder(parent, part, [])));
  }

  /** Makes an area that isn't a folder. It's named after the file in it that has the most links to other files. */
  function groupWithoutFolder({ folder, label }: Group, groups: Group[], files: number[]): Group {
    const hub = [...files, ...groups.flatMap(allFilesOf)].reduce((best, file) =>
      neighbours[file].length > neighbours[best].length ? file : best,
    );
    const name = posix.parse(paths[hub]).name;
    return {
      id: `group:${folder}:${paths[hub]}`,
      label: label ? `${label}: ${name}` : name,
      folder,
      groups,
      files,
    };
  }

  /**
   * Divides files or folders into groups whose members have many links to each other. Very small groups are joined into
   * one.
   */
  function communities<Member>(members: Member[], filesOf: (member: Member) => number[]): Member[][] {
    const owners = new Map(members.flatMap((member, place) => filesOf(member).map((file) => [file, place])));
    const graph = new Graph({ type: "undirected" });
    for (const place of members.keys()) graph.addNode(place);
    for (const [file, owner] of owners)
      for (const [neighbour, weight] of neighbours[file]) {
        const other = owners.get(neighbour);
        if (other !== undefined && other > owner)
          graph.updateEdge(owner, other, (edge) => ({ weight: (edge.weight ?? 0) + weight }));
      }
    const found = louvain(graph, { randomWalk: false });
    const parts = new Map<number, Member[]>();
    for (const [place, member] of members.entries()) addTo(parts, found[place], member);
    const rest = [...parts.values()].filter(({ length }) => length < FEWEST_FILES).flat();
    return [
      ...[...parts.values()].filter(({ length }) => length >= FEWEST_FILES),
      ...(rest.length ? [rest] : []),
    ];
  }

  return ofFolder("", [...paths.keys()], 0);
}
