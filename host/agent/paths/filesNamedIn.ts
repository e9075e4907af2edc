import { writtenPath } from "../../disk/writtenPath";

/** These programs read what to run from a file that the command itself doesn't name. */
const RECIPES = new Map([
  ...["npm", "pnpm", "yarn", "bun"].map((name): [string, string[]] => [name, ["package.json"]]),
  ["make", ["Makefile", "makefile", "GNUmakefile"]],
  ["just", ["justfile", "Justfile"]],
]);

/**
 * The project's settings can hold commands, which start a hook or an MCP server. This returns the files that such a
 * command may run. An agent that wants to change one of these files needs the same consent as for running a command.
 *
 * Any word of the command may be the name of a file, so each word is returned as a path.
 */
export function filesNamedIn(command: string[], cwd: string): string[] {
  const words = command.flatMap((text) => {
    const plain = text.replace(/\$\{?(PWD|VANTRE_PROJECT)\}?/g, ".").replace(/\$\{?HOME\}?/g, "~");
    const quoted = [...plain.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single);
    return [plain, ...quoted, ...plain.replace(/["']/g, "").split(/[\s;&|()<>`=]+/)];
  });
  return words.flatMap((word) => RECIPES.get(word) ?? word).map((word) => writtenPath(cwd, word));
}
