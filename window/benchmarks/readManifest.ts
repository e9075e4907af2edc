import { type BenchmarkRun, type BenchmarkRunConfig, parseJsonRecord } from "../../contract";
import { readFileContent } from "../files";

/** Reads the settings of a run that aren't in the database; empty if the file no longer exists. */
export const readManifest = async ({ manifest_path }: BenchmarkRun): Promise<Partial<BenchmarkRunConfig>> =>
  parseJsonRecord<BenchmarkRunConfig>(await readFileContent(manifest_path).catch(() => null)) ?? {};
