/**
 * Benchmarks measure how well a model does real work. The host schedules the work and tests the results in containers
 * (`host/benchmarks/`). This folder starts runs, sends their prompts and shows the results.
 *
 * - `polyglot/` prepares the machine and starts a run of programming exercises. `results/` shows the runs.
 * - `automation/` does in the chat of an exercise what a user would do.
 * - `swebench/` lets the user select issues of real projects, and shows the results. `session/` starts the work on one
 *   in a window of its own.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export { listenForBenchmarks } from "./listenForBenchmarks";

export const BenchmarkSettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./BenchmarkSettingsTab")).BenchmarkSettingsTab,
);
