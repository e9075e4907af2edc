import { join } from "node:path";
import { expect, it } from "vitest";
import { commonPlace } from "./chatPaths";

it("names the folder that holds all places, or each of them where no folder does", () => {
  const [one, two] = [join("/work", "one", "a"), join("/work", "two")];
  expect(commonPlace([one, two])).toBe(join("/work"));
  expect(commonPlace([one])).toBe(one);
  expect(commonPlace(["C:\\one", "D:\\two"])).toBe("C:\\one, D:\\two");
});
