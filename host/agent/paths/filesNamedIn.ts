import { writtenPath } from "../../disk/writtenPath";

/** The files in which these programs look up what to run. Their command line doesn't name them. */
const RECIPES = new Map([
  ...["npm", "pnpm", "yarn", "bun"].map((name): [string, string[]] => [name, ["package.json"]]),
  ["make", ["Makefile", "makefile", "GNUmakefile"]],
  ["just", ["justfile", "Justfile"]],
]);

/**
 * Returns the files that the command of a hook or an MCP server may run. A change to them needs consent like a command,
 * since it changes what will run. Any word of the command may name a file, so each is returned as a path, whether or
 * not there is such a file. Files that a script loads itself aren't included.
 */
export function filesNamedIn(command: string[], cwd: string): string[] {
  const words = command.flatMap((text) => {
    const plain = text.replace(/\$\{?(PWD|VANTRE_PROJECT)\}?/g, ".").replace(/\$\{?HOME\}?/g, "~");
    const quoted = [...plain.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single);
    return [plain, ...quoted, ...plain.replace(/["']/g, "").split(/[\s;&|()<>`=]+/)];
  });
  return words.flatMap((word) => RECIPES.get(word) ?? word).map((word) => writtenPath(cwd, word));
}
