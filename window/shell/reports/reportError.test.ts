// @vitest-environment happy-dom
import { beforeEach, expect, test } from "vitest";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";
import "../../i18n";
import { describeReportError } from "./describeReportError";
import { reportError } from "./reportError";

let host: ReturnType<typeof createFakeTransport>;
/**
 * Finds the first report sent, or undefined if none was.
 */
const sentReport = () => host.sent.find(([channel]) => channel === "error:sendErrorReport")?.[1];

beforeEach(() => {
  host = createFakeTransport();
  // The euro sign is outside Latin-1, so `btoa` would throw if it got this text without the UTF-8
  // step.
  host.answer("error:getRecentLogs", () => "Größe: 3 €");
  host.answer("error:getAppVersion", () => "1.2.3");
  host.answer("error:sendErrorReport", () => ({ success: true, issueNumber: 7, issueUrl: "https://x/7" }));
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
});

test("tells the host what happened, and does without what can't be had", async () => {
  const result = await reportError({
    message: "Boom",
    userDescription: " I clicked. ",
    stack: "at x",
    componentStack: "at View",
  });
  expect(result).toEqual({ success: true, issueNumber: 7, issueUrl: "https://x/7" });
  // No answer is registered for the platform, so `os` has to fall back to "unknown".
  expect(sentReport()).toEqual({
    description:
      "Boom\n\nI clicked.\n\n## Stack trace\n```\nat x\n```\n\n## Component stack\n```\nat View\n```",
    userInfo: { appVersion: "1.2.3", os: "unknown" },
    logs: Buffer.from("Größe: 3 €").toString("base64"),
  });
});

test("sends nothing that the report service would refuse", async () => {
  // A size of 4194304 leaves a remainder of 1 when divided by 3, and one byte more leaves 2. Both
  // encodings are therefore 5592408 characters long, and only their padding, "==" or "=", tells
  // the allowed size from the refused one.
  const ofBytes = (size: number) => Buffer.alloc(size).toString("base64");
  const limit = 4 * 1024 * 1024;
  expect(await reportError({ message: "", screenshot: ofBytes(limit) })).toMatchObject({ success: true });
  // Forgets the accepted report, so that the last check sees only the second attempt.
  host.sent.length = 0;
  // Both attachments are over the limit, but the archive is checked first and so gives the
  // message. One byte too many still rounds to 4MB.
  expect(
    await reportError({ message: "", chatArchive: ofBytes(limit + 1), screenshot: ofBytes(limit + 1) }),
  ).toEqual({
    success: false,
    error:
      "Chat archive is too large (4MB). Maximum size is 4MB. Try selecting a smaller chat or omit the attachment.",
  });
  expect(sentReport()).toBeUndefined();
});

// In turn: a translated code wins over the raw error, an unknown code gives way to it, and an
// empty result gets the generic text.
test.each([
  [{ errorCode: "network", error: "ECONNRESET" }, "Network error. Please check your internet connection."],
  [{ errorCode: "teapot", error: "Short and stout" }, "Short and stout"],
  [{}, "Unable to submit error report. Please try again."],
])("a failure is told in words", (result, text) => {
  expect(describeReportError(result)).toBe(text);
});
