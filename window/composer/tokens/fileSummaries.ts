import { getFileSummaries } from "../../context";

type FileSummaries = Awaited<ReturnType<typeof getFileSummaries>>;

const FRESH_MS = 30_000;
let latest: { summaries: FileSummaries; at: number } | undefined;

/** The summaries of the project's files. Estimates ask for them at every pause in typing. */
export async function getCachedFileSummaries(): Promise<FileSummaries> {
  const at = Date.now();
  if (latest && at - latest.at < FRESH_MS) return latest.summaries;
  const summaries = await getFileSummaries();
  latest = { summaries, at };
  return summaries;
}
