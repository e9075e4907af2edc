/*
 * Checks with mocked store actions that repeated signals and repeated ends reach the chat's state
 * just once.
 */
import { expect, it, vi } from "vitest";
import { useChatStore } from "../../../chat";
import { trackContextCompacting } from "./chatStateAdapters";

it("shows the host's shortening once, and no longer than its request lasts", () => {
  const beginContextCompacting = vi.fn();
  const endContextCompacting = vi.fn();
  // The mocks must be in the store before tracking starts, because trackContextCompacting takes
  // both actions from it right away.
  useChatStore.setState({ beginContextCompacting, endContextCompacting });
  let show: (isActive: boolean) => void = () => {};
  const end = trackContextCompacting(
    {
      onContextCompacting: (handler) => {
        show = handler;
        return () => {};
      },
    },
    "c",
  );
  show(true);
  show(true);
  expect(beginContextCompacting.mock.calls).toEqual([["c"]]);
  expect(endContextCompacting).not.toHaveBeenCalled();
  end();
  end();
  expect(endContextCompacting.mock.calls).toEqual([["c"]]);
});
