import { type BenchmarkRun, type BenchmarkRunConfig, parseJsonRecord } from "../../contract";
import { readFileContent } from "../files";

/** The settings of a run that its row doesn't hold; none when the file is gone. */
export const readManifest = async ({ manifest_path }: BenchmarkRun): Promise<Partial<BenchmarkRunConfig>> =>
  parseJsonRecord<BenchmarkRunConfig>(await readFileContent(manifest_path).catch(() => null)) ?? {};
