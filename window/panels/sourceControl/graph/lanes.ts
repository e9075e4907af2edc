import type { GitCommit } from "../../../../contract";

/** A vertical line that leads down to a commit. */
export interface GraphLane {
  /** the sha of that commit */
  id: string;
  color: number;
}

export interface GraphRow {
  /** the lanes that enter the row from above, from left to right; `output` are those that leave it below */
  input: GraphLane[];
  output: GraphLane[];
  circleIndex: number;
  circleColor: number;
}

/** How a lane continues through a row: at position `to`, or ending in the row's commit. */
export interface LaneTransition {
  kind: "through" | "shift" | "converge";
  from: number;
  to: number;
  color: number;
}

const LANE_COLOURS = 6;

/** Computes a row for each commit. Children must come before their parents. */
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

/** How the other lanes continue past the row's commit. They only ever move left. */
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
