/*
 * Checks that a notification still reaches the windows when it can't be saved.
 */
import { expect, it, vi } from "vitest";
import { Windows } from "../../windows/windows";
import { openNotifications } from "./notifications";

it("tells a chat of its ended task although the disk takes no file", async () => {
  const windows = new Windows();
  const broadcast = vi.spyOn(windows, "broadcast");
  const reportDamage = vi.fn();
  const notifications = await openNotifications("/no such folder", windows, reportDamage);
  // `add` catches the failed save and reports it before it broadcasts, so this call resolves
  // instead of throwing.
  await notifications.add({ sessionId: "chat", type: "agent_completed", summary: "done" } as never);
  expect(broadcast).toHaveBeenCalledWith("notification:enqueued", expect.anything());
  expect(reportDamage).toHaveBeenCalledOnce();
});
