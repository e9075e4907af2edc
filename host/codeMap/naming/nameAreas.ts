import { digestOf } from "../digestOf";
import { type Area, addTo } from "../graph/mapData";
import { inBatches } from "../inBatches";

interface AreaName {
  /** empty if the model was asked but gave no name */
  name: string;
  description: string;
  /**
   * A hash of the text about the area that the model got. The model is only asked again if this text changes, since
   * each question costs money.
   */
  digest: string;
}

/** Maps an area's id to its name. */
export type Names = Record<string, AreaName | undefined>;

export const NAMING_TASK = `You name the areas of a code base for a map that helps newcomers find their way.
Each area comes with a number, its folder, and its main files or the areas inside it.
Give each a name of one to three plain words that its developers would recognise and that tells it from its neighbours, and one sentence on what it does.
Answer with a JSON list only: [{"id": 1, "name": "...", "description": "..."}]`;

const NAMES_NOTHING = "The model's answers name nothing.";
const LONGEST_NAME = 40;
const LONGEST_DESCRIPTION = 400;
const MOST_MEMBERS = 40;

export interface Naming {
  areas: Area[];
  /** the names so far; new ones are added as they come */
  names: Names;
  /** skips areas that the model was already asked about, even if they have changed since */
  onlyNew: boolean;
  ask(material: string): Promise<string>;
  /** called after each batch, with the share of areas that are done */
  onProgress(share: number): Promise<void>;
}

/**
 * Lets a model name the areas of the code map, which are groups of related files. Areas can contain other areas. The
 * innermost come first, since their names help to name the areas around them.
 */
export async function nameAreas({ areas, names, onlyNew, ask, onProgress }: Naming): Promise<void> {
  const members = new Map<string | null, Area[]>();
  for (const area of areas) addTo(members, area.parentId, area);
  const heightOf = ({ id }: Area): number => Math.max(-1, ...(members.get(id) ?? []).map(heightOf)) + 1;
  const rounds: Area[][] = [];
  for (const area of areas) {
    const height = heightOf(area);
    rounds[height] ??= [];
    rounds[height].push(area);
  }

  let done = 0;
  let hasAnswered = false;
  let keepsOldName = false;
  for (const round of rounds) {
    const open = round
      .map(({ id, brief }) => {
        const inside = members
          .get(id)
          ?.slice(0, MOST_MEMBERS)
          .map((member) => names[member.id]?.name || member.label);
        const text = inside ? `${brief}\nareas inside: ${inside.join(", ")}` : brief;
        return { id, text, digest: digestOf(text) };
      })
      .filter(({ id, digest }) => (onlyNew ? !names[id] : names[id]?.digest !== digest));
    done += round.length - open.length;
    await inBatches(open, { size: 15, atOnce: 2 }, async (batch) => {
      let missing = batch;
      for (let tries = 0; tries < 2 && missing.length > 0; tries++) {
        const given = readNames(
          await ask(missing.map(({ text }, at) => `id: ${at + 1}\n${text}`).join("\n\n")),
        );
        missing = missing.filter(({ id, digest }, at) => {
          const named = given.get(at + 1);
          if (named) names[id] = { ...named, digest };
          return !named;
        });
      }
      hasAnswered ||= missing.length < batch.length;
      if (!hasAnswered && !areas.some(({ id }) => names[id]?.name)) throw new Error(NAMES_NOTHING);
      keepsOldName ||= missing.some(({ id }) => names[id]?.name);
      for (const { id } of missing) names[id] ??= { name: "", description: "", digest: "" };
      done += batch.length;
      await onProgress(done / areas.length);
    });
  }
  // The map still shows its old names. Without this error, nobody would notice that the model gave no new ones.
  if (keepsOldName && !hasAnswered) throw new Error(NAMES_NOTHING);
}

/** Reads each name separately. If a part of the answer is damaged, the other names can still be used. */
function readNames(answer: string): Map<number, Omit<AreaName, "digest">> {
  const names = new Map<number, Omit<AreaName, "digest">>();
  const tidy = (text: unknown, most: number) =>
    typeof text === "string" ? text.replace(/\s+/g, " ").trim().slice(0, most) : "";
  for (const [record] of answer.matchAll(/\{(?:[^{}"]|"(?:[^"\\]|\\.)*")*\}/g)) {
    try {
      const given = JSON.parse(record);
      const name = tidy(given.name, LONGEST_NAME);
      if (name)
        names.set(Number(given.id), { name, description: tidy(given.description, LONGEST_DESCRIPTION) });
    } catch {
      // The name counts as missing, and the model is asked again.
    }
  }
  return names;
}
