// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { tellMissingParts } from "./tellMissingParts";

it("says once, without the window's address, that parts can't be loaded, and offers to load the window anew", () => {
  const restartApp = vi.fn(async () => {});
  Object.assign(window, { hostAPI: { restartApp } });
  tellMissingParts();
  // Like a real failed import, the error names the address of the part in its message.
  const payload = new TypeError("Failed to fetch http://127.0.0.1:1/secret/a.js");
  for (let part = 0; part < 2; part++)
    window.dispatchEvent(Object.assign(new Event("vite:preloadError"), { payload }));
  // `getByRole` throws if it finds several matches, so this also proves that two failures give
  // just one notice.
  fireEvent.click(screen.getByRole("button", { name: "Reload" }));
  expect(restartApp).toHaveBeenCalledOnce();
  // Checks the error's own message as well as the page, so the address must be gone from the error
  // object too.
  expect(document.body.textContent + payload.message).not.toContain("secret");
});
