import type { Tool } from "../agent/tools/tool";
import type { ToolRule } from "../agent/tools/toolTable";
import type { Project } from "../storage/knownProjects";
import type { MapServices } from "./services";
import { hasFacts, placeOf } from "./services";
import { codeMapTasks } from "./threadTasks";

/**
 * When an agent searches the project with the tool Grep, this adds to the result which functions call the found code.
 * This only happens if the project has a code map and the user has switched this option on.
 */
export function withCallers(services: Pick<MapServices, "dataDir" | "threads">): ToolRule {
  async function callsAround(found: string, project: Project): Promise<string> {
    const { root, store } = await placeOf(services, project);
    const lines = [...found.matchAll(/^(.+?):(\d+):/gm)].map(([, path, line]): [string, number] => [
      path,
      Number(line),
    ]);
    return lines.length && (await hasFacts(store))
      ? services.threads.run(codeMapTasks.describeCalls, root, store, lines)
      : "";
  }

  const augment = (grep: Tool): Tool => ({
    ...grep,
    async prepare(input, context) {
      const call = await grep.prepare(input, context);
      return {
        ...call,
        async run() {
          const result = await call.run();
          // If the map can't be read, Grep still returns its matches.
          const calls = await callsAround(String(result.raw), context.project).catch(() => "");
          return calls
            ? { ...result, forModel: `${result.forModel}\n\nFrom the Code Map:\n${calls}` }
            : result;
        },
      };
    },
  });

  return (tools, { preset }) =>
    preset.enableGraphAugmentation
      ? tools.map((tool) => (tool.name === "Grep" ? augment(tool) : tool))
      : tools;
}
