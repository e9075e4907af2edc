import { unheeded } from "../pages/waiting";
import type { WebPage } from "../pages/webPage";

/** A page that draws nothing for so long has come to rest. */
const REST_MS = 200;

export interface Pictures {
  /** the window has drawn the last one */
  drawn(): void;
  /** the user did something, and waits to see it */
  hurry(): void;
  stop(): void;
}

/**
 * Sends what a page draws. The same socket carries the chats, so one picture at most is under way, and only
 * the newest waits. The browser streams one dot for each CSS pixel; where the screen has more, a sharp
 * picture follows when the page rests.
 */
export function streamPictures(page: WebPage, isDense: boolean, send: (jpeg: Uint8Array) => void): Pictures {
  const { session } = page;
  let isUnderWay = false;
  let isStopped = false;
  let waiting: string | undefined;
  let newest = "";
  let movedAt = Date.now();
  let rest: NodeJS.Timeout | undefined;

  function offer(picture: string | undefined): void {
    waiting = picture;
    if (isUnderWay || isStopped || !picture) return;
    [isUnderWay, waiting] = [true, undefined];
    send(Buffer.from(picture, "base64"));
  }

  function sharpen(frame: string): void {
    // The whole stream would be sharp for a third of its pace.
    page.capture().then(
      (sharp) => frame === newest && offer(sharp),
      () => frame === newest && offer(frame),
    );
  }

  const stopListening = session.on("Page.screencastFrame", ({ data, sessionId }) => {
    unheeded(session.send("Page.screencastFrameAck", { sessionId }));
    // Taking a picture makes the page draw at another size, and then the same as before.
    if ((isDense && page.shutter.isOpen) || data === newest) return;
    newest = data;
    if (!isDense) return offer(data);
    const isMoving = Date.now() - movedAt < REST_MS;
    movedAt = Date.now();
    clearTimeout(rest);
    // A lone change, such as a blinking caret, mustn't blur the page for a moment.
    if (!isMoving) return sharpen(data);
    offer(data);
    rest = setTimeout(sharpen, REST_MS, data);
  });
  unheeded(session.send("Page.startScreencast", { format: "jpeg", quality: 80 }));

  return {
    drawn() {
      isUnderWay = false;
      offer(waiting);
    },
    hurry() {
      movedAt = Date.now();
    },
    stop() {
      isStopped = true;
      clearTimeout(rest);
      stopListening();
      unheeded(session.send("Page.stopScreencast"));
    },
  };
}
