/*
 * Turns the file graph into the stored code map and reads it back. The nested groups are flattened
 * into one list of areas, in which a parent precedes its members, and each file gets the index of
 * the area that holds it directly. The edges also rank the files that an area's brief mentions.
 */
import { replaceFile } from "../../storage/replaceFile";
import { digestOf } from "../digestOf";
import { readLinkedFacts } from "../sources/storedFacts";
import { readStored, toStored } from "../storedFile";
import { allFilesOf, type Group, groupFiles } from "./groupFiles";
import { type Area, EDGE_SIZE, type FileGraph, LEVELS, type MapData } from "./mapData";

const FILES_IN_BRIEF = 10;
const NAMES_OF_A_FILE = 3;

/** Makes the code map of a project: groups its source files into areas, and writes the result to `path`. */
export async function makeMap(store: string, graph: FileGraph, path: string): Promise<MapData> {
  const { files, edges } = graph;
  const { facts } = await readLinkedFacts(store);
  /** for each file, how many edges lead to it */
  const uses = new Int32Array(files.length);
  // This counts edges, not weights: a file that another one both imports and calls five times gets
  // 2.
  for (let at = 0; at < edges.length; at += EDGE_SIZE) uses[edges[at + 1]]++;
  const lineOf = (file: number) => {
    const names = facts
      .get(files[file])
      ?.definitions.filter(({ kind, name }) => kind !== "method" && name !== "default");
    const main = [...new Set(names?.map(({ name }) => name))].slice(0, NAMES_OF_A_FILE);
    return main.length ? `${files[file]} (${main.join(", ")})` : files[file];
  };

  const areas: Area[] = [];
  const fileAreas = new Int32Array(files.length).fill(-1);
  function add(group: Group, parentId: string | null): void {
    // The ten most used files are chosen, then put back in file order, so a mere change of rank
    // among them leaves the brief as it was.
    const main = group.files
      .toSorted((a, b) => uses[b] - uses[a])
      .slice(0, FILES_IN_BRIEF)
      .sort((a, b) => a - b);
    // `areas.length` is the index that the push below will give this group, so this must run
    // before it.
    for (const file of group.files) fileAreas[file] = areas.length;
    const kind = group.id.startsWith("area:") ? "folder" : "some of the folder";
    areas.push({
      id: group.id,
      parentId,
      level: group.groups.length === 0 ? LEVELS.component : parentId ? LEVELS.subsystem : LEVELS.domain,
      label: group.label,
      fileCount: allFilesOf(group).length,
      brief: [`${kind}: ${group.folder || "."}`, ...main.map(lineOf)].join("\n"),
    });
    for (const member of group.groups) add(member, group.id);
  }
  // The root group itself doesn't become an area. Files directly in it keep -1, as in a project of
  // only two files.
  for (const group of groupFiles(graph).groups) add(group, null);

  // Labels and briefs aren't included, so a change in them alone keeps the digest.
  const digest = digestOf(files.join("\n"), areas.map(({ id }) => id).join("\n"), edges, fileAreas);
  await replaceFile(path, toStored({ files, areas, digest, edges: [...edges], fileAreas: [...fileAreas] }));
  return { files, edges, areas, fileAreas, digest };
}

export async function readMap(path: string): Promise<MapData | undefined> {
  const map = await readStored<MapData>(path);
  if (!map || ![map.files, map.areas, map.edges, map.fileAreas].every(Array.isArray)) return undefined;
  return { ...map, edges: Int32Array.from(map.edges), fileAreas: Int32Array.from(map.fileAreas) };
}
