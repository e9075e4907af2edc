import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { staysInside } from "../../disk/followLinks";
import { digestOf } from "../digestOf";
import type { ProjectMap } from "../ProjectMap";
import type { MapServices } from "../services";
import { askForText } from "./askForText";
import { findNamingModel } from "./namingModel";

const TASK =
  "Say in one or two plain sentences what this part of a code base is for. No markup, no preamble, and don't repeat its path.";
const MOST_CHARACTERS = 8000;
const MOST_BYTES = 2_000_000;

/**
 * Lets a model describe an area or a file of the code map. There is a limit on what the code map may spend on models
 * each day. It doesn't apply here, since the user has asked for the description.
 */
export async function describeNode(
  services: MapServices,
  map: ProjectMap,
  nodeId: string,
  onText: (soFar: string) => void,
): Promise<string> {
  const material = await materialOf(map, nodeId);
  if (!material) return "";
  const digest = digestOf(material);
  const { content: kept, save } = map.stored.descriptions;
  if (kept[nodeId]?.digest === digest) return kept[nodeId].text;
  const { preset } = await findNamingModel(services);
  if (!preset) return "";
  const { text } = await askForText(services.callModel, { preset, task: TASK, material, onText });
  if (text) kept[nodeId] = { digest, text };
  await save();
  return text;
}

async function materialOf({ view, place }: ProjectMap, nodeId: string): Promise<string | undefined> {
  const area = view?.areas.get(nodeId);
  if (view && area)
    return [area.brief, ...(view.members.get(nodeId) ?? []).slice(0, 60).map(view.labelOf)].join("\n");
  const file = view?.pathOf(nodeId);
  const path = file && join(place.root, file);
  // Since the map was made, the file may have become a link that leads out of the project.
  if (!path || !(await staysInside(path, place.root)) || (await stat(path)).size > MOST_BYTES)
    return undefined;
  return `${file}\n\n${(await readFile(path, "utf8")).slice(0, MOST_CHARACTERS)}`;
}
