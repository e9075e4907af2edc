/*
 * Finds the files that a model's answer names and returns them as absolute paths below the
 * project. Paths that the extractor recognises are used first, without checking that they exist.
 * If there are none, the closing lines are read as bare paths and kept only if the project's file
 * tree contains them.
 */
import { extractFilePathsFromText, listProjectFilePaths } from "../../../context";
import { getPathSeparator } from "../../../core";
import { toRelativePath, useFileBrowserStore } from "../../../files";
import { readPathLine } from "./pathLines";

const LONGEST_PATH_LINE = 150;
/**
 * Without this test a closing sentence would pass as a path, since readPathLine accepts spaces and
 * full stops.
 */
const SENTENCE = /^\p{Lu}.*\.$/u;

/** Reads the files that the helper model's answer names, as absolute paths. */
export function readSelectedFiles(answer: string, projectPath: string): string[] {
  const separator = getPathSeparator();
  const relative = (path: string) => toRelativePath(path, projectPath, separator);
  const listed = extractFilePathsFromText(answer).map(relative);
  const chosen =
    listed.length > 0 ? listed : keepProjectFiles(closingPaths(answer).map(relative), projectPath);
  return chosen.map((path) => projectPath + (path.startsWith(separator) ? "" : separator) + path);
}

/** Reads the bare paths in the answer's last lines. */
function closingPaths(answer: string): string[] {
  const lines = answer.split(/\r?\n/).filter((line) => line.trim());
  // A single line is too little evidence that the answer is a list of files.
  if (lines.length < 2) return [];
  const paths = new Set<string>();
  for (const line of lines.reverse()) {
    if (line.startsWith("#")) continue;
    const path = line.length > LONGEST_PATH_LINE || SENTENCE.test(line) ? "" : readPathLine(line);
    // The first line from the bottom that can't be a path ends the list, so prose above it isn't
    // read.
    if (!path) break;
    paths.add(path);
  }
  // Restores the answer's order. Of duplicates the last one counts: a, b, a gives b, a.
  return [...paths].reverse();
}

function keepProjectFiles(paths: string[], projectPath: string): string[] {
  const files = new Set(listProjectFilePaths(projectPath, useFileBrowserStore.getState().directoryTree));
  return paths.filter((path) => files.has(path));
}
