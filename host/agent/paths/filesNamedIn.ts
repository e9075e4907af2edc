import { writtenPath } from "../../disk/writtenPath";

/** The files in which these programs look up what to run. The command itself doesn't name these files. */
const RECIPES = new Map([
  ...["npm", "pnpm", "yarn", "bun"].map((name): [string, string[]] => [name, ["package.json"]]),
  ["make", ["Makefile", "makefile", "GNUmakefile"]],
  ["just", ["justfile", "Justfile"]],
]);

/**
 * Returns the files that the command of a hook or an MCP server may run. Changing one needs the same consent as a
 * command.
 *
 * Any word may name a file, so each is returned as a path.
 */
export function filesNamedIn(command: string[], cwd: string): string[] {
  const words = command.flatMap((text) => {
    const plain = text.replace(/\$\{?(PWD|VANTRE_PROJECT)\}?/g, ".").replace(/\$\{?HOME\}?/g, "~");
    const quoted = [...plain.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single);
    return [plain, ...quoted, ...plain.replace(/["']/g, "").split(/[\s;&|()<>`=]+/)];
  });
  return words.flatMap((word) => RECIPES.get(word) ?? word).map((word) => writtenPath(cwd, word));
}
