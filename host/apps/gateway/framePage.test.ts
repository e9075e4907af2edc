/*
 * Checks that quotes and ampersands in an address are escaped, so they can't end the `src`
 * attribute early.
 */
import { expect, it } from "vitest";
import { framePage } from "./framePage";

it("keeps an address inside its attribute, since a host's name can hold quotes", () => {
  const { href } = new URL('http://x"onload="steal.localhost/?a=1&b=2');
  expect(framePage(href)).toContain(
    'src="http://x&quot;onload=&quot;steal.localhost/?a=1&amp;b=2" allow="fullscreen; clipboard-write"></iframe>',
  );
});
