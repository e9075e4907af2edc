import { agentRounds } from "./agentRounds";
import { print } from "./figure";
import { window } from "./window";

/** Each benchmark answers its figures. `npm run bench -- window` runs only those whose name holds "window". */
const benchmarks = { window, agentRounds };

for (const [name, run] of Object.entries(benchmarks))
  if (name.includes(process.argv[2] ?? "")) print(name, await run());
