import { pathSep, readFileContent } from "../../files";
import { LogCategory, logger } from "../../logger";
import { MergeErrorType, type SearchReplaceError } from "../searchReplace/types";
import { editedFilePath } from "./editedFilePath";
import type { FileDiffId } from "./types";

/** The file that a block edits, or why it can't be merged. */
export type MergeTarget =
  | { filepath: string /** null for a file that the block makes */; fileText: string | null }
  | { error: SearchReplaceError };

interface MergeSource {
  diffId: FileDiffId;
  projectPath: string | null;
  block: string;
  selectedPaths: readonly string[];
}

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[FileDiff] ${message}`, ...values);

/**
 * Reads the file that a block edits. If the file doesn't exist, the block creates it. But if the block searches for a
 * text and exactly one file of the chat's context has the same name, the model meant that file.
 */
export async function readMergeTarget(source: MergeSource): Promise<MergeTarget> {
  const { diffId, projectPath, block, selectedPaths } = source;
  const { filepath } = diffId;
  const fullPath = editedFilePath(projectPath, diffId);
  let fileText: string | null;
  try {
    // Only files of the project are read, since the text is stored with the chat, where the model could see
    // it without permission.
    if (
      projectPath &&
      (await window.hostAPI.ipc.invoke("chat:staysInProject", projectPath, fullPath)) === false
    )
      return { error: refusal(`"${filepath}" lies outside the project.`, MergeErrorType.OUTSIDE_PROJECT) };
    fileText = await readFileContent(fullPath);
  } catch (error) {
    return { error: refusal(`"${filepath}" can't be read: ${error}`) };
  }
  if (fileText !== null) return asText(filepath, fileText);

  const search = firstSearchPart(block);
  if (search === undefined) return { filepath, fileText };
  if (!search.trim())
    return isOfBenchmark(filepath, fullPath)
      ? {
          error: {
            errorType: MergeErrorType.NO_MATCH,
            searchString: "",
            errorDescription: needsSearch(filepath),
          },
        }
      : { filepath, fileText };

  const name = lastSegment(filepath);
  const sameName = selectedPaths.filter((path) => lastSegment(path) === name);
  if (sameName.length > 1) {
    log("warn", "Ambiguous filename {}", name);
    const errorDescription = `The file path "${filepath}" does not exist. The filename "${name}" is ambiguous - it matches multiple files in context: ${sameName.join(", ")}. Please specify the full correct path from the context files.`;
    return { error: { errorType: MergeErrorType.NO_MATCH, searchString: filepath, errorDescription } };
  }
  if (!sameName.length) {
    log("info", "No context file matches filename {}", name);
    return { filepath, fileText };
  }
  const meant = /^[\\/]/.test(sameName[0]) ? sameName[0] : pathSep + sameName[0];
  try {
    const text = await readFileContent(editedFilePath(projectPath, { filepath: meant }));
    log("info", "LLM used wrong path {}; it means {}", filepath, meant);
    return text === null ? { filepath: meant, fileText: null } : asText(meant, text);
  } catch (error) {
    log("warn", "Failed to read even with corrected path {}: {}", meant, String(error));
    return { filepath, fileText };
  }
}

const refusal = (
  errorDescription: string,
  errorType: MergeErrorType = MergeErrorType.UNREADABLE,
): SearchReplaceError => ({
  errorType,
  errorDescription,
});

/** Refuses files that aren't UTF-8, since writing them back would damage them. */
const asText = (filepath: string, fileText: string): MergeTarget =>
  fileText.includes("\uFFFD")
    ? { error: refusal(`"${filepath}" isn't encoded as UTF-8, so editing it would damage it.`) }
    : { filepath, fileText };

const firstSearchPart = (block: string): string | undefined => {
  const found = block.match(/<<<<<<< SEARCH\s*?(?:\n([\s\S]*?))??\r?\n=======/);
  return found ? (found[1] ?? "") : undefined;
};

const lastSegment = (path: string) => path.split(/[\\/]/).pop() || path;

const isOfBenchmark = (filepath: string, fullPath: string) =>
  /\/(codes|experiments)\//.test(filepath) || /polyglot-benchmark|\/tmp\.benchmarks\//.test(fullPath);

const needsSearch = (filepath: string) =>
  `You are editing an existing file "${filepath}". You MUST include the exact text to replace in the SEARCH block. The SEARCH block cannot be empty when editing existing files. Please provide the specific code you want to replace.`;
