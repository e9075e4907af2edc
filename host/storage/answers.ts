import { stat } from "node:fs/promises";
import { dirname, sep } from "node:path";
import { endsInTime } from "../async/endsInTime";
import { createQueues } from "../async/inOrder";

/** After this time, a drive counts as silent for good. A disk that sleeps may need some seconds to answer. */
export const LONGEST_WAIT_MS = 10_000;

const inOrder = createQueues();

/**
 * Whether the disk with this folder answers, even if the folder is missing. Ask this before looking at a folder that
 * the user hasn't just opened, since it may lie on a network drive that is out of reach.
 *
 * Node has only a few threads for files, and each look at a silent drive blocks one of them. So folders that begin with
 * the same names, and thus probably lie on the same drive, are looked at one after another.
 */
export function answers(folder: string, waitMs = 1000): Promise<boolean> {
  const drive = dirname(folder).split(sep).slice(0, 4).join(sep);
  return endsInTime(
    inOrder(drive, () => stat(folder)),
    waitMs,
  );
}
