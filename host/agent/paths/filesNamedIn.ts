import { writtenPath } from "../../disk/writtenPath";

/** The files that tell these programs what to run, though their command line doesn't name them. */
const RECIPES = new Map([
  ...["npm", "pnpm", "yarn", "bun"].map((name): [string, string[]] => [name, ["package.json"]]),
  ["make", ["Makefile", "makefile", "GNUmakefile"]],
  ["just", ["justfile", "Justfile"]],
]);

/**
 * The paths that a command would use if each of its words named a file. Most of them don't exist, which does no harm.
 * Files that a script loads in its turn aren't among them.
 */
export function filesNamedIn(command: string[], cwd: string): string[] {
  const words = command.flatMap((text) => {
    const plain = text.replace(/\$\{?(PWD|VANTRE_PROJECT)\}?/g, ".").replace(/\$\{?HOME\}?/g, "~");
    const quoted = [...plain.matchAll(/"([^"]*)"|'([^']*)'/g)].map(([, double, single]) => double ?? single);
    return [plain, ...quoted, ...plain.replace(/["']/g, "").split(/[\s;&|()<>`=]+/)];
  });
  return words.flatMap((word) => RECIPES.get(word) ?? word).map((word) => writtenPath(cwd, word));
}
