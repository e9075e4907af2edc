import { randomUUID } from "node:crypto";
import type { WebViewInput } from "../../../contract";
import { endsInTime } from "../../async/endsInTime";
import { ignoreFailure } from "../pages/ignoreFailure";
import { pressEditKey, sendKey } from "../pages/keys";
import { sendPointer } from "../pages/pointer";
import { HUNG_MS, type WebPage } from "../pages/webPage";

/** Passes the user's input on to a page. When the promise resolves, the next input may be passed on. */
export async function giveInput(page: WebPage, input: WebViewInput): Promise<void> {
  const { session, size, scale, shared } = page;
  switch (input.type) {
    case "key":
      return void page.expectAnswer(sendKey(session, input.isDown, input));
    case "mousePressed":
    case "mouseReleased":
    case "mouseMoved":
    case "mouseWheel": {
      const place = { x: (input.x * size.width) / scale, y: (input.y * size.height) / scale };
      const { answer } = await page.shutter.point(() => sendPointer(page, { ...input, ...place }));
      // A page shown as on a phone gets touches instead of mouse events. A touch becomes a click only when the page has
      // answered, and later input must wait for this click.
      if (page.isHandheld && input.type === "mouseReleased") await endsInTime(answer, HUNG_MS);
      return void page.expectAnswer(answer);
    }
    case "compose": {
      const { text } = input;
      const caret = { selectionStart: text.length, selectionEnd: text.length };
      return ignoreFailure(session.send("Input.imeSetComposition", { text, ...caret }));
    }
    case "insert":
      return ignoreFailure(session.send("Input.insertText", { text: input.text }));
    case "paste":
      await shared.hiddenPage.writeClipboard(input.text);
      return void page.expectAnswer(pressEditKey(session, "paste"));
    case "copy":
    case "cut":
      return copy(page, input.type);
    case "dialog":
      return page.questions.answer(input);
    case "option":
      return page.chooseOption(input.index);
    case "files":
      return ignoreFailure(page.questions.giveFiles(input.files));
  }
}

async function copy(page: WebPage, command: "copy" | "cut"): Promise<void> {
  const { hiddenPage } = page.shared;
  // This text is put on the clipboard before the page copies something. If it's still there afterwards, the page has
  // copied nothing.
  const untouched = randomUUID();
  await hiddenPage.writeClipboard(untouched);
  await endsInTime(pressEditKey(page.session, command), HUNG_MS);
  const text = await hiddenPage.readClipboard();
  if (text && text !== untouched) page.emit({ type: "copied", text });
}
