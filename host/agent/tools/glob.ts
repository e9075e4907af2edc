/*
 * Finds files by name through ripgrep's file listing and gives their paths. The patterns are made
 * relative to the searched folder while the call is prepared, so one that leads elsewhere fails
 * before consent is asked for; the listing itself waits for `run`. Unless the listing was cut, its
 * paths are sorted by modification time before the list is shortened for the answer.
 */
import { stat } from "node:fs/promises";
import { relative, resolve, sep } from "node:path";
import { inPortions } from "../../async/inPortions";
import { writtenPath } from "../../disk/writtenPath";
import { fileFilter } from "./fileFilter";
import { checkPlaces, findLines } from "./findLines";
import { readingConsent } from "./readingConsent";
import { type Tool, ToolError } from "./tool";

const MOST_FILES = 500;
/** If there are more files than this, they aren't sorted by age, since that would take too long. */
const MOST_LISTED = 20_000;
/**
 * Leaves out stored chats and temporary scripts. In a project without Git, they aren't ignored and would
 * always be the newest files.
 */
const NO_CHATS = "--glob=!**/.vantre/{chats,chats.guest,artifacts/.temp}";

export const globTool: Tool = {
  name: "Glob",
  description:
    'Finds files by name, such as "**/*.test.ts", the newest first. Ignored files are left out. Give a list to look for several patterns at once.',
  parameters: {
    type: "object",
    properties: {
      pattern: {
        anyOf: [{ type: "string" }, { type: "array", items: { type: "string" } }],
        description: "A pattern, or a list of them",
      },
      path: { type: "string", description: "The folder to look in; default: the project" },
    },
    required: ["pattern"],
  },
  readsOnly: true,
  async prepare({ pattern, path = "." }, context) {
    const folder = context.paths.resolve(path);
    const label = context.paths.label(folder);
    const globs = [pattern].flat().map((glob) => countFrom(folder, glob, label));
    const filter = fileFilter(globs, [label]);
    const args = [
      "--files",
      "--hidden",
      "--glob=!.git",
      ...(globs.some(isInChats) ? [] : [NO_CHATS]),
      "--",
      label,
    ];
    return {
      consent: await readingConsent("Glob", [folder], context),
      run: async () => {
        checkPlaces([folder], context);
        const { lines: files, cut } = await findLines({ args, filter, most: MOST_LISTED }, context);
        // A cut listing keeps ripgrep's order, so the files shown then needn't be the newest.
        const newest = cut ? files : await sortByAge(files, context.project.folder);
        const shown = newest.slice(0, MOST_FILES);
        const text = shown.join("\n");
        const note =
          shown.length < newest.length || cut
            ? `\n[Only ${MOST_FILES} files; narrow the pattern to see others.]`
            : "";
        return { raw: text, forModel: text ? text + note : "No file fits." };
      },
    };
  },
};

/**
 * The expression has no end after "chats", so it covers "chats.guest" too.
 */
const isInChats = (glob: string): boolean => /(^|\/)\.vantre\/(chats|artifacts\/\.temp)/.test(glob);

/** Makes a pattern relative to the searched folder, since models often write an absolute path. */
function countFrom(folder: string, glob: string, label: string): string {
  // An exclusion is passed on as written, since its "!" would be taken for part of a path.
  if (glob.startsWith("!")) return glob;
  const counted = relative(folder, writtenPath(folder, glob));
  if (counted.startsWith(".."))
    throw new ToolError(`"${glob}" leads out of ${label}. Give the folder to look in as "path".`);
  // Patterns always have forward slashes.
  return counted.replaceAll(sep, "/");
}

async function sortByAge(files: string[], projectDir: string): Promise<string[]> {
  const dated = await inPortions(files, async (file) => {
    // A file that was deleted since the listing gets the time 0 and comes last, instead of failing
    // the whole search.
    const stats = await stat(resolve(projectDir, file)).catch(() => null);
    return { file, changed: stats?.mtimeMs ?? 0 };
  });
  return dated.sort((a, b) => b.changed - a.changed).map(({ file }) => file);
}
