/*
 * Empties PATH so that git can't be started, and expects the clone to reject with the host's own
 * text instead of a raw error.
 */
import { tmpdir } from "node:os";
import { expect, onTestFinished, test, vi } from "vitest";
import { hostText } from "../../../contract";
import { cloneRepository } from "./repository";

test("a skill from a repository says that it needs git when there is none", async () => {
  vi.stubEnv("PATH", "");
  onTestFinished(() => void vi.unstubAllEnvs());
  await expect(cloneRepository("https://example.com/skills", undefined, tmpdir())).rejects.toThrow(
    hostText("skillNeedsGit"),
  );
});
