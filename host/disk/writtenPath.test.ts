import { expect, it, onTestFinished, vi } from "vitest";
import { writtenPath } from "./writtenPath";

const ON_DISK = "/Users/Zoë/Café".normalize("NFD");
vi.mock("node:fs", async (importOriginal) => ({
  ...(await importOriginal<typeof import("node:fs")>()),
  realpathSync: { native: () => ON_DISK },
}));

it("has one path for a folder on a Mac, however its accents and capitals are written", () => {
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("darwin");
  onTestFinished(() => platform.mockRestore());
  expect(writtenPath("/", "/users/zoë/café".normalize("NFC"))).toBe(ON_DISK);
});
