/*
 * Takes pictures of the open page, plain or with the references of its controls drawn on. Both
 * tools end in `takePicture`, which captures the page, has the hidden page redraw it smaller with
 * the marks, and adds a caption. For the annotated picture, `controlsInView` first measures the
 * controls, so their areas are scaled twice: by the page's zoom and then by the picture's
 * reduction.
 */
import type { PageArea } from "../../../contract";
import { pictureResult } from "../../agent/tools/pictureResult";
import type { ToolContext, ToolResult } from "../../agent/tools/tool";
import type { Mark } from "../pages/hiddenPage";
import type { WebPage } from "../pages/webPage";
import { areaOf } from "./elements";
import { pageReader } from "./pageReader";
import { readTree } from "./readTree";
import { describePage, describeSize, workOnPage } from "./workOnPage";

/** The longest side of a picture, in px. Models scale larger pictures down themselves. */
const LONGEST_SIDE = 1568;

export const browserScreenshot = pageReader(
  "BrowserScreenshot",
  "Takes a picture of what the open page shows. To read texts or find controls, BrowserSnapshot is cheaper.",
  (page, context) => workOnPage(page, context.signal, () => takePicture(page, [], context)),
);

export const browserAnnotatedScreenshot = pageReader(
  "BrowserAnnotatedScreenshot",
  "Takes a picture of the open page with the reference of each control drawn on it, for BrowserAct.",
  (page, context) =>
    workOnPage(page, context.signal, async () => takePicture(page, await controlsInView(page), context)),
);

const scaleArea = ({ x, y, width, height }: PageArea, scale: number): PageArea => ({
  x: Math.round(x * scale),
  y: Math.round(y * scale),
  width: Math.round(width * scale),
  height: Math.round(height * scale),
});

async function controlsInView(page: WebPage): Promise<(Mark & { what: string })[]> {
  const { controls } = await readTree(page);
  // Areas are measured in CSS pixels, but compared with `page.size` below. At a pinch zoom of 2, a
  // control at x = 100 is therefore placed at 200.
  const { scale } = (await page.session.send("Page.getLayoutMetrics")).cssVisualViewport;
  const marks = await Promise.all(
    [...controls].map(([label, element]) =>
      areaOf(element).then(
        (area) => [{ ...scaleArea(area, scale), label, what: element.label }],
        // An element that isn't drawn has no place, and so gets no label.
        () => [],
      ),
    ),
  );
  const { width, height } = page.size;
  // A mark stays if any part of it is in view. In a page 800 wide, x = -30 with width 40 still
  // reaches 10 and stays, while x = 800 is dropped.
  return marks
    .flat()
    .filter(
      (mark) => mark.x + mark.width > 0 && mark.y + mark.height > 0 && mark.x < width && mark.y < height,
    );
}

async function takePicture(
  page: WebPage,
  marks: (Mark & { what: string })[],
  context: ToolContext,
): Promise<ToolResult> {
  const { width, height } = page.size;
  const captured = await page.capture();
  // Shrinks but never enlarges: 1920 by 1080 gives 1568 / 1920, so 1568 by 882, while 800 by 600
  // keeps its size.
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const drawn = await page.shared.hiddenPage.redraw(
    captured,
    Math.round(width * scale),
    Math.round(height * scale),
    marks.map((mark) => ({ label: mark.label, ...scaleArea(mark, scale) })),
  );
  const caption = [
    describePage(page),
    await describeSize(page),
    ...marks.map(({ label, what }) => `${what} [${label}]`),
  ];
  // This is the decoded size of the capture before it was redrawn, not that of the picture
  // returned.
  const capturedSize = Buffer.byteLength(captured, "base64");
  return pictureResult(
    Buffer.from(drawn, "base64"),
    page.shared.withoutKeys(caption.join("\n")),
    context,
    capturedSize,
  );
}
