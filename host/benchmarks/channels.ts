/**
 * The rest of this folder is loaded with the first request, and finds every verdict in a container
 * (`docker.ts`). `polyglot/` takes each exercise through its attempts and has one window send the prompts;
 * such a chat has no tools, and only its edits of the solution files are taken. `sweBench/` gives each
 * instance a checkout, a container and a window. What a chat may do there follows from its folder, never from
 * a request's flag.
 */

import type { BenchmarkNeeds } from "./needs";
import type { BenchmarkFamily } from "./openBenchmarks";

const REQUESTS = [
  "benchmark:createRun",
  "benchmark:updateRunStatus",
  "benchmark:appendCase",
  "benchmark:updateCase",
  "benchmark:writeArtifact",
  "benchmark:getRuns",
  "benchmark:getRun",
  "benchmark:pauseRun",
  "benchmark:resumeRun",
  "benchmark:stopRun",
  "benchmark:deleteRun",
  "benchmark:listArtifacts",
  "benchmark:runArtifact",
  "swe-bench:get-instances",
  "swe-bench:get-instance",
  "swe-bench:get-repositories",
  "swe-bench:get-languages",
  "swe-bench:get-issue-specificities",
  "swe-bench:get-issue-categories",
  "swe-bench:refresh-instances",
  "swe-bench:check-docker",
  "swe-bench:check-image",
  "swe-bench:pull-image",
  "swe-bench:start-session",
  "swe-bench:prepare-session",
  "swe-bench:open-session-window",
  "swe-bench:end-session",
  "swe-bench:get-sessions",
  "swe-bench:get-session",
  "swe-bench:get-patch",
  "swe-bench:generate-patch-info",
  "swe-bench:get-archived-patches",
  "swe-bench:get-workspace-config",
  "swe-bench:get-workspace-stats",
  "swe-bench:select-workspace-directory",
  "swe-bench:open-workspace-in-finder",
  "swe-bench:change-workspace-directory",
  "swe-bench:update-retention-policy",
  "bgcmd:runOnce",
  "bgcmd:runStreaming",
  "bgcmd:kill",
  "builder:getStatus",
  "builder:getBenchmarkDir",
  "builder:isDockerAvailable",
  "builder:isDockerRunning",
  "builder:getEmbeddedAssets",
] as const;

const MESSAGES = [
  "automation:artifact-finished",
  "automation:context-files-ready",
  "automation:followup-finished",
  "swe-bench:workflow-completed",
  "swe-bench:workflow-failed",
  "swe-bench:listening",
] as const;

type Handler = (...args: unknown[]) => unknown;

/** Few people run benchmarks, so their code comes with the first request. No message can matter before that. */
export function benchmarksChannels(needs: BenchmarkNeeds) {
  let opening: Promise<BenchmarkFamily> | undefined;
  let opened: BenchmarkFamily | undefined;
  async function open(): Promise<BenchmarkFamily> {
    opening ??= import("./openBenchmarks").then(({ openBenchmarks }) => openBenchmarks(needs));
    opened = await opening;
    return opened;
  }
  const requests = REQUESTS.map((channel): [string, Handler] => [
    channel,
    async (...args) => ((await open()).requests[channel] as Handler)(...args),
  ]);
  const messages = MESSAGES.map((channel): [string, Handler] => [
    channel,
    (...args) => (opened?.messages[channel] as Handler | undefined)?.(...args),
  ]);
  return {
    requests: Object.fromEntries(requests) as Pick<BenchmarkFamily["requests"], (typeof REQUESTS)[number]>,
    messages: Object.fromEntries(messages) as Pick<BenchmarkFamily["messages"], (typeof MESSAGES)[number]>,
  };
}
