import { expect, test } from "vitest";
import { parseReviewFileDiff } from "./reviewDecisions";

test("comparisons of long files make room for later ones, and the latest is kept however long it is", () => {
  const compare = (path: string, length: number) => parseReviewFileDiff("", "a".repeat(length), path);
  const [first, second] = [compare("first", 4e6), compare("second", 4e6)];
  expect(compare("first", 4e6)).toBe(first);
  compare("third", 4e6);
  expect(compare("second", 4e6)).toBe(second);
  expect(compare("first", 4e6)).not.toBe(first);
  const longest = compare("longest", 12e6);
  expect(compare("longest", 12e6)).toBe(longest);
});
