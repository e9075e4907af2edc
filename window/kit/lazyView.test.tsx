// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { lazyView } from "./lazyView";

/**
 * The error's text carries an address, so the last check has something that could leak.
 */
const fail = () => Promise.reject(new TypeError("Failed to fetch http://127.0.0.1:1/secret/a.js"));
const One = lazyView(fail);
const Other = lazyView(fail);

it("says once, without the window's address, that views can't be loaded, and offers to load the window anew", async () => {
  const restartApp = vi.fn(async () => {});
  Object.assign(window, { hostAPI: { restartApp } });
  render(
    <>
      <One />
      <Other />
    </>,
  );
  // `findByRole` waits for the failed load, and throws if two buttons match. So two failing views
  // also have to share one message.
  fireEvent.click(await screen.findByRole("button", { name: "Reload" }));
  expect(restartApp).toHaveBeenCalledOnce();
  expect(document.body.textContent).not.toContain("secret");
});
