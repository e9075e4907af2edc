// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createBridge } from "../../bridge/createBridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import { chatStore } from "../../chat";
import { createPromptInput } from "../../chat/input/promptInput";
import { fitContext } from "./fitContext";
import type { Submission } from "./submission";

const capture = (captureId: string, text: string) => ({
  captureId,
  label: "test",
  commandLine: `npm run ${captureId}`,
  text,
});

it("moves the longest output into a file when a message gets too long, and nothing that fits", async () => {
  const host = createFakeTransport();
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  // The size comes from the uploaded bytes, and 49,000 times "x" makes 49,000 bytes.
  host.answer("media:saveBuffer", (_project: string, _chat: string, bytes: Uint8Array, name: string) => ({
    name,
    fileType: "text/plain",
    fileSize: bytes.length,
    mediaRef: name,
  }));
  vi.spyOn(chatStore.getState(), "getSessionProject").mockReturnValue("/p");
  const submission = {
    chatId: "chat",
    codeReferences: [],
    selectedPaths: [],
    input: {
      ...createPromptInput(),
      terminalCaptures: [capture("short", "a few words"), capture("long", "x".repeat(49_000))],
    },
  } as unknown as Submission;

  // Beside 10 characters of text both outputs fit, beside 10,000 they don't. The submission is the
  // same, so only `wordsLength` decides.
  expect((await fitContext(submission, 10)).files).toEqual([]);
  const { context, files } = await fitContext(submission, 10_000);
  // The long output is second in the list but its file gets number 1, since the number counts the
  // files made so far.
  expect(files).toMatchObject([{ name: "terminal-output-1.txt", fileSize: 49_000 }]);
  expect(context).toContain("a few words");
  expect(context).toMatch(/command="npm run long"[^>]*>\n\[Large input saved .*\(terminal-output-1\.txt\)\n/);
  // This would fail if the 49,000 characters were still in the context as well as in the file.
  expect(context.length).toBeLessThan(2000);
});
