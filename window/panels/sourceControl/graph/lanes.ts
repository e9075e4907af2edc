import type { GitCommit } from "../../../../contract";

/** A line that runs down toward a commit. */
export interface GraphLane {
  /** that commit's sha */
  id: string;
  color: number;
}

export interface GraphRow {
  /** the lanes that enter from above and leave below, from the left */
  input: GraphLane[];
  output: GraphLane[];
  circleIndex: number;
  circleColor: number;
}

/** What becomes of a lane that passes a row: it goes on at `to`, or ends in the row's commit. */
export interface LaneTransition {
  kind: "through" | "shift" | "converge";
  from: number;
  to: number;
  color: number;
}

const LANE_COLOURS = 6;

/** A row for each commit; they come with children before their parents. */
export function computeGraphRows(commits: Pick<GitCommit, "sha" | "parents">[]): GraphRow[] {
  let output: GraphLane[] = [];
  let started = 0;
  return commits.map(({ sha, parents }) => {
    const input = output;
    const own = input.findIndex(({ id }) => id === sha);
    const circleIndex = own < 0 ? input.length : own;
    output = input.flatMap((lane, place) => {
      if (lane.id !== sha) return [lane];
      return place === own && parents.length > 0 ? [{ id: parents[0], color: lane.color }] : [];
    });
    for (const id of parents.slice(own < 0 ? 0 : 1)) output.push({ id, color: started++ % LANE_COLOURS });
    const circleColor = (parents.length > 0 ? output : input)[circleIndex]?.color ?? 0;
    return { input, output, circleIndex, circleColor };
  });
}

/** How each lane but the commit's own passes the row. Lanes only ever move left. */
export function computeLaneTransitions(
  { input, circleIndex }: GraphRow,
  hasParent: boolean,
): LaneTransition[] {
  const sha = input[circleIndex]?.id;
  let next = 0;
  return input.flatMap(({ id, color }, from): LaneTransition[] => {
    if (from === circleIndex) {
      if (hasParent) next++;
      return [];
    }
    if (id === sha) return [{ kind: "converge", from, to: circleIndex, color }];
    const to = next++;
    return [{ kind: from === to ? "through" : "shift", from, to, color }];
  });
}

export interface ParsedRef {
  name: string;
  kind: "local" | "remote" | "tag";
}

const REF_KINDS = [
  ["tag: refs/tags/", "tag"],
  ["tag: ", "tag"],
  ["refs/remotes/", "remote"],
  ["refs/heads/", "local"],
] as const;

export function parseRefDecoration(decoration: string): ParsedRef {
  const ref = decoration.trim().replace(/^HEAD -> /, "");
  const [prefix, kind] = REF_KINDS.find(([prefix]) => ref.startsWith(prefix)) ?? ["", "local"];
  return { name: ref.slice(prefix.length), kind };
}
