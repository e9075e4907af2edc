/*
 * Gives the open page another viewport size, or its usual one again, and reports the size that
 * results. The size is checked in `prepare`, before the page is touched, and the change itself
 * runs as work on the page through `lookAtPage`.
 */
import { isViewportInLimits, VIEWPORT_LIMITS } from "../../../contract";
import { type Tool, ToolError } from "../../agent/tools/tool";
import type { BrowserTabs } from "../openBrowserTabs";
import { callInPage } from "../pages/callInPage";
import { nextFrames } from "./elements";
import { lookAtPage } from "./pageReader";
import { describePage, describeSize, workOnPage } from "./workOnPage";

const { width: WIDE, height: HIGH } = VIEWPORT_LIMITS;
const LIMITS = `${WIDE.min} to ${WIDE.max} by ${HIGH.min} to ${HIGH.max}; 0 and 0 give the page its usual size again.`;

export const browserSetViewport = (tabs: BrowserTabs): Tool => ({
  name: "BrowserSetViewport",
  description: `Shows the open page at a device's size in CSS pixels, such as 390 by 844 for a phone or 1280 by 800 for a desktop. From ${LIMITS}`,
  parameters: {
    type: "object",
    properties: { width: { type: "integer" }, height: { type: "integer" } },
    required: ["width", "height"],
  },
  inReadOnlyChats: true,
  prepare({ width, height }, context) {
    const size = { width, height };
    // Only two zeros reset the size. A single zero, as in 0 by 800, goes through the limit check
    // like any other size.
    const resets = width === 0 && height === 0;
    if (!resets && !isViewportInLimits(size)) throw new ToolError(`The size must lie within ${LIMITS}`);
    const description = resets ? "the usual size" : `${width}×${height}`;
    return lookAtPage(tabs, context, { toolName: "BrowserSetViewport", description }, async (page) => {
      // Must be read before the resize, since the note below depends on the page becoming handheld
      // through it.
      const wasHandheld = page.isHandheld;
      await workOnPage(page, context.signal, async () => {
        // If a view shows the page for a tab, the size is set through that tab's owner, otherwise
        // on the page directly.
        const tab = tabs.views.showing(page)?.needs;
        if (tab) tabs.views.setViewport(tab.owner, tab.tabId, size);
        else await (resets ? page.resize() : page.resize(size, 1, size));
        // Waits two animation frames, so that the page can lay itself out before its size is
        // described.
        await callInPage(page.session, nextFrames);
      });
      const note = "A page that looks for touch while it loads has to be loaded again.";
      const lines = [describePage(page), await describeSize(page), page.isHandheld && !wasHandheld && note];
      return { raw: lines.filter(Boolean).join("\n") };
    });
  },
});
