// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { cacheMediaObjectUrl, lookupMediaObjectUrl, releaseAllMediaObjectUrls } from "./mediaObjectUrls";

afterEach(() => void vi.restoreAllMocks());

test("eight previews stay in memory, those used last", () => {
  let count = 0;
  vi.spyOn(URL, "createObjectURL").mockImplementation(() => `blob:${count++}`);
  const revoke = vi.spyOn(URL, "revokeObjectURL").mockImplementation(() => {});
  for (let media = 0; media < 8; media++) cacheMediaObjectUrl(`${media}`, new Blob());
  // The lookup makes "0" the one used last, so adding "8" as the ninth releases "1", whose URL is
  // blob:1.
  expect(lookupMediaObjectUrl("0")).toBe("blob:0");
  cacheMediaObjectUrl("8", new Blob());
  // Caching "0" again revokes its old URL, blob:0, before the new one is stored.
  cacheMediaObjectUrl("0", new Blob());
  expect(revoke.mock.calls).toEqual([["blob:1"], ["blob:0"]]);
  releaseAllMediaObjectUrls();
  // Two URLs were revoked before, and eight were still held: 2 + 8 = 10.
  expect(revoke).toHaveBeenCalledTimes(10);
});
