import type { ReviewNews } from "../../../../contract";
import { toRegistryPath } from "./registryEntries";

/** What the model reads of the user's review, and what the list of written files learns from it. */

const TAKEN_BACK =
  "The user has taken back your changes to these files, which are again as they were before:";
const PUT_BACK = "The user has put your changes to these files back in place:";

const listOf = (start: string, paths: readonly string[]): string =>
  paths.length ? `${start} ${paths.map((path) => `\`${path}\``).join(", ")}.` : "";

/** Empty when there is nothing to tell. */
export function describeReview(news: readonly ReviewNews[], projectRoot: string): string {
  const paths = (isPutBack: boolean) =>
    news
      .filter((one) => one.isPutBack === isPutBack)
      .map(({ filePath }) => toRegistryPath(filePath, projectRoot));
  const lines = [listOf(TAKEN_BACK, paths(false)), listOf(PUT_BACK, paths(true))].filter(Boolean);
  return lines.length ? ["<system-reminder>", ...lines, "</system-reminder>"].join("\n") : "";
}

export function readReview(text: string): { path: string; isPutBack: boolean }[] {
  if (!text.startsWith("<system-reminder>")) return [];
  return text.split("\n").flatMap((line) => {
    const isPutBack = line.startsWith(PUT_BACK);
    if (!isPutBack && !line.startsWith(TAKEN_BACK)) return [];
    return [...line.matchAll(/`([^`]+)`/g)].map(([, path]) => ({ path, isPutBack }));
  });
}
