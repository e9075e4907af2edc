import { writtenPath } from "../../disk/writtenPath";

/** The files in which these programs look up what to run. Their command line doesn't name them. */
const RECIPES = new Map([
  ...["npm", "pnpm", "yarn", "bun"].map((name): [string, string[]] => [name, ["package.json"]]),
  ["make", ["Makefile", "makefile", "GNUmakefile"]],
  ["just", ["justfile", "Justfile"]],
]);

/**
 * Finds the files that the command of a hook or an MCP server may run, so that a change to them needs more consent than
 * other edits. Each word may name a file, so all are returned as paths. Most of these don't exist, which does no harm.
 * Files that a script loads itself aren't included.
 */
export function filesNamedIn(command: string[], cwd: string): string[] {
  const words = command.flatMap((text) => {
    const plain = text.replace(/\$\{?(PWD|VANTRE_PROJECT)\}?/g, ".").replace(/\$\{?HOME\}?/g, "~");
    const quoted = [...plain.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single);
    return [plain, ...quoted, ...plain.replace(/["']/g, "").split(/[\s;&|()<>`=]+/)];
  });
  return words.flatMap((word) => RECIPES.get(word) ?? word).map((word) => writtenPath(cwd, word));
}
