/*
 * Runs the chosen benchmarks one after another and prints the figures of each as soon as it is
 * done. A missed limit doesn't stop the run; print only sets the exit code for the end. An error
 * thrown by a benchmark does stop it, and those after it don't run.
 */
import { loadavg } from "node:os";
import { agentRounds } from "./agentRounds";
import { benchmarkRuns } from "./benchmarkRuns";
import { browserTabs } from "./browserTabs";
import { chats } from "./chats";
import { codeMap } from "./codeMap";
import { companion } from "./companion";
import { dictation } from "./dictation";
import { edits } from "./edits";
import { extensions } from "./extensions";
import { print } from "./figure";
import { followUps } from "./followUps";
import { hostAtRest } from "./hostAtRest";
import { localEngine } from "./localEngine";
import { longDiff } from "./longDiff";
import { longTurn } from "./longTurn";
import { projectTree } from "./projectTree";
import { quietMinute } from "./quietMinute";
import { routines } from "./routines";
import { sourceControl } from "./sourceControl";
import { studio } from "./studio";
import { taskGraph } from "./taskGraph";
import { terminal } from "./terminal";
import { transcript } from "./transcript";
import { window } from "./window";
import { windowStart } from "./windowStart";
import { workspace } from "./workspace";

/** Each benchmark answers its figures. `npm run bench -- window` runs only those whose name holds "window". */
const benchmarks = {
  codeMap,
  benchmarkRuns,
  window,
  windowStart,
  quietMinute,
  hostAtRest,
  projectTree,
  agentRounds,
  edits,
  longTurn,
  followUps,
  extensions,
  browserTabs,
  chats,
  companion,
  dictation,
  workspace,
  taskGraph,
  transcript,
  routines,
  studio,
  localEngine,
  terminal,
  sourceControl,
  longDiff,
};

console.log(`Load of this machine: ${loadavg()[0].toFixed(1)}. The limits are meant for an idle one.`);
// Without an argument each name matches, as each string includes the empty one. The match minds
// upper and lower case, and "window" also picks windowStart. Waiting for each run keeps benchmarks
// from disturbing one another.
for (const [name, run] of Object.entries(benchmarks))
  if (name.includes(process.argv[2] ?? "")) print(name, await run());
