// @vitest-environment happy-dom
import { createRef } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { MarkdownPreview } from "./MarkdownPreview";

it("stays where the user has scrolled to when the rest of a long text is drawn", async () => {
  vi.spyOn(Element.prototype, "scrollHeight", "get").mockReturnValue(5000);
  const place = document.body.appendChild(document.createElement("div"));
  const paragraph = `${"Text ".repeat(1000)}\n\n`;
  const text = `${paragraph.repeat(20)}The end`;
  const root = createRoot(place);
  root.render(<MarkdownPreview path="/p/a.md" text={text} isShown page={createRef()} />);
  await vi.waitFor(() => expect(place.textContent).toContain("Text"), { interval: 1 });
  const page = place.firstElementChild as HTMLElement;
  page.scrollTop = 300;
  page.dispatchEvent(new Event("scroll"));
  expect(place.textContent).not.toContain("The end");
  await vi.waitFor(() => expect(place.textContent).toContain("The end"));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(page.scrollTop).toBe(300);

  // When the preview is opened again, it shows this place before the rest is drawn.
  root.render(<MarkdownPreview key="again" path="/p/a.md" text={text} isShown page={createRef()} />);
  await vi.waitFor(() => expect(place.firstElementChild).not.toBe(page), { interval: 1 });
  const next = place.firstElementChild as HTMLElement;
  await vi.waitFor(() => expect([next.scrollTop, next.style.visibility]).toEqual([300, ""]), { interval: 1 });
  expect(place.textContent).not.toContain("The end");

  // The rest must not be drawn after the test, when there is no document any more.
  root.unmount();
  await new Promise((resolve) => setTimeout(resolve, 20));
});
