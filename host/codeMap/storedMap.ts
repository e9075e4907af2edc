import { join } from "node:path";
import type { CodeMapStatus } from "../../contract";
import type { Names } from "./naming/nameAreas";
import type { Positions } from "./projectFocus";
import { openStored } from "./storedFile";

/** What is stored about a project's code map and its last build. */
export interface MapState
  extends Pick<
    CodeMapStatus,
    "builtAtIso" | "curated" | "curationReason" | "curationFailure" | "namingSkipped" | "build"
  > {
  /**
   * The kind of the build that has failed. It's null again after a build that succeeds. If only the areas couldn't be
   * named, this doesn't count as a failure.
   */
  brokenBy: "full" | "update" | null;
  /** when the user last asked for a rebuild; files that were last read before this are read again */
  since: number;
  /** whether the user has started the build; then the daily cost limit doesn't apply */
  byUser: boolean;
}

export const NO_MAP: MapState = {
  builtAtIso: null,
  curated: false,
  curationReason: null,
  curationFailure: null,
  namingSkipped: null,
  build: null,
  brokenBy: null,
  since: 0,
  byUser: false,
};

export const mapPath = (store: string) => join(store, "map.json");
export const draftPath = (store: string) => join(store, "draft.json");

export async function openStoredMap(store: string) {
  const [state, names, draftNames, positions, descriptions] = await Promise.all([
    openStored(join(store, "state.json"), NO_MAP),
    openStored<Names>(join(store, "names.json"), {}),
    openStored<Names>(join(store, "draft-names.json"), {}),
    openStored<Positions>(join(store, "positions.json"), {}),
    openStored<Record<string, { digest: string; text: string }>>(join(store, "descriptions.json"), {}),
  ]);
  return { state, names, draftNames, positions, descriptions };
}

export type StoredMap = Awaited<ReturnType<typeof openStoredMap>>;
