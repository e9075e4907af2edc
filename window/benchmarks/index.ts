/**
 * Benchmarks: how good a model is at real work. The host schedules the work and finds the verdicts in
 * containers (`host/benchmarks/`); this room starts and shows runs, and sends their prompts.
 *
 * - `polyglot/`: prepares the machine and starts a run of the exercises. `results/` follows it.
 * - `automation/`: does for the host what a user would do in a case's chat.
 * - `swebench/`: picks instances and shows their verdicts; `session/` begins the work in a session's window.
 */
import { lazyView, type SettingsPageProps } from "../kit";

export { listenForBenchmarks } from "./listenForBenchmarks";

export const BenchmarkSettingsTab = lazyView<SettingsPageProps>(
  async () => (await import("./BenchmarkSettingsTab")).BenchmarkSettingsTab,
);
