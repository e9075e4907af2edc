import { LogCategory, logger } from "../../core";
import { fileSystemService } from "../../workspace/files";

type FileSummary = { file_path: string; summary: string };

const FRESH_MS = 30_000;
let latest: { summaries: FileSummary[]; at: number } | undefined;

/** The summaries of the project's files. Estimates ask for them at every pause in typing. */
export async function getCachedFileSummaries(): Promise<FileSummary[]> {
  const at = Date.now();
  if (latest && at - latest.at < FRESH_MS) return latest.summaries;
  const summaries = await readSummaries();
  latest = { summaries, at };
  return summaries;
}

async function readSummaries(): Promise<FileSummary[]> {
  try {
    const { summaries } = await fileSystemService.getAllFileSummaries();
    return Array.isArray(summaries) ? summaries : [];
  } catch {
    logger.warn(LogCategory.CHAT, "[PROMPT-CREATION] Unable to fetch file summaries for the current project");
    return [];
  }
}
