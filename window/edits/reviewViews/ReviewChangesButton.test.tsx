// @vitest-environment happy-dom
import { render, screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import { lastReplyOf, type RevertedFile } from "../../../contract";
import { createBridge } from "../../bridge";
import { createFakeTransport } from "../../bridge/fakeTransport";

test("shows nothing once all decided changes are committed, and calls only reverted ones so", async () => {
  const host = createFakeTransport();
  const none = { rows: 0, visible: 0, pendingVisible: 0, totalAdded: 0, totalRemoved: 0 };
  const revert: RevertedFile = {
    filePath: "/a",
    snapshotId: "1",
    at: 1,
    isOvertaken: false,
    calls: [],
  };
  host.answer("fcs:stats", () => none);
  // Only the last reply's review of the chat "reverted" holds a revert. The same request for any
  // other id, including plain "reverted", gets an empty list.
  host.answer("fcs:reverts", ({ chatId }: { chatId: string }) =>
    chatId === lastReplyOf("reverted") ? [revert] : [],
  );
  // The imports below are dynamic so that modules evaluated by them already find the bridge on
  // window.
  Object.assign(window, createBridge(host, { isDictationWindow: false, isExecutorWindow: false }));
  const { ReviewChangesButton } = await import("./ReviewChangesButton");
  const { changeReview } = await import("../review/reviewChangesStore");
  const { chatStore } = await import("../../chat");
  // A revert can only be undone below the chat's latest message, so "reply" is made the only
  // message. The map is changed in place, so this has to come before the render that reads it.
  chatStore.getState()._messagesBySession.set("reverted", [{ id: "reply" } as never]);

  const accepted = { snapshotId: "2", at: 1, before: {}, decisions: { 0: true }, completed: true };
  // With no visible files, only an undoable action could keep the row shown, so null proves that a
  // completed decision isn't one.
  changeReview("accepted", { decided: [accepted] });
  const { rerender } = render(<ReviewChangesButton chatId="accepted" messageId="reply" />);
  expect(screen.queryByTestId("review-changes")).toBeNull();

  rerender(<ReviewChangesButton chatId="reverted" messageId="reply" />);
  await waitFor(() =>
    expect(screen.getByTestId("review-changes").textContent).toBe("Review Changes revertedUndo"),
  );
}, 60_000);
