import { BLANK_PAGE, type PageArea } from "../../../contract";
import type { Chromium, ChromiumPage } from "../../chromium/startChromium";
import { callInPage } from "./callInPage";
import { pressEditKey } from "./keys";

export interface Mark extends PageArea {
  label: string;
}

export type HiddenPage = ReturnType<typeof createHiddenPage>;

/**
 * A blank page that no tab shows. The host uses it to access the clipboard and to redraw pictures, so that the pages in
 * the tabs don't notice this.
 */
export function createHiddenPage(chromium: Chromium) {
  let opened: Promise<ChromiumPage> | undefined;
  function page(): Promise<ChromiumPage> {
    opened ??= chromium.openPage({ url: BLANK_PAGE }).then(async (page) => {
      await page.send("Emulation.setFocusEmulationEnabled", { enabled: true });
      return page;
    });
    return opened;
  }

  /**
   * Copies or pastes a text through a text field. Unlike the browser's functions for the clipboard, this needs no
   * permission.
   */
  async function editField(text: string, command: "copy" | "paste"): Promise<string> {
    const own = await page();
    await callInPage(own, fillField, text);
    await pressEditKey(own, command);
    return callInPage(own, () => document.querySelector("textarea")?.value ?? "");
  }

  return {
    writeClipboard: async (text: string) => void (await editField(text, "copy")),
    readClipboard: () => editField("", "paste"),
    /** Draws a JPEG at another size, with labelled boxes. The boxes are given in pixels of the new size. */
    redraw: async (jpeg: string, width: number, height: number, marks: Mark[]) =>
      callInPage(await page(), drawPicture, jpeg, width, height, marks),
  };
}

function fillField(text: string): void {
  const field = document.createElement("textarea");
  document.body.replaceChildren(field);
  field.value = text;
  field.focus();
  field.select();
}

async function drawPicture(jpeg: string, width: number, height: number, marks: Mark[]): Promise<string> {
  const picture = new Image();
  picture.src = `data:image/jpeg;base64,${jpeg}`;
  await picture.decode();
  const canvas = Object.assign(document.createElement("canvas"), { width, height });
  const pen = canvas.getContext("2d") as CanvasRenderingContext2D;
  pen.imageSmoothingQuality = "high";
  pen.drawImage(picture, 0, 0, width, height);
  Object.assign(pen, { font: "bold 12px sans-serif", lineWidth: 2, strokeStyle: "#d6006e" });
  for (const { label, x, y, ...size } of marks) {
    pen.strokeRect(x, y, size.width, size.height);
    const labelWidth = pen.measureText(label).width + 6;
    // If there is enough room, the label is drawn inside its box. So it can't seem to belong to a neighbouring box.
    const [left, top] =
      size.width > 3 * labelWidth
        ? [x + size.width - labelWidth, y]
        : [x - 1, y - 14].map((at) => Math.max(0, at));
    pen.fillStyle = "#d6006e";
    pen.fillRect(left, top, labelWidth, 14);
    pen.fillStyle = "#fff";
    pen.fillText(label, left + 3, top + 11);
  }
  return canvas.toDataURL("image/jpeg", 0.8).split(",")[1];
}
