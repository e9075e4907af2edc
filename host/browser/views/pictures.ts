import { ignoreFailure } from "../pages/ignoreFailure";
import type { WebPage } from "../pages/webPage";

/** A page that draws nothing for this long counts as resting. */
const REST_MS = 200;
/**
 * The shortest time between two pictures of a page that the user isn't touching. More pictures would slow down the
 * chats, which use the same connection.
 */
const UNTOUCHED_PICTURE_MS = 33;
/** How long a page counts as touched after the user has clicked or typed. */
const TOUCHED_MS = 1000;

export interface Pictures {
  /** called when Vantre's window has drawn a picture, so that the next one can be sent */
  drawn(): void;
  /** called when the user has clicked or typed, so that the next pictures show the effect without a pause */
  hurry(): void;
  stop(): void;
}

/**
 * Shows a web page in a window by sending pictures of it, one at a time. On screens with a high resolution (`isDense`),
 * a sharper picture follows when the page rests.
 */
export function streamPictures(page: WebPage, isDense: boolean, send: (jpeg: Uint8Array) => void): Pictures {
  const { session } = page;
  let isUnderWay = false;
  let isStopped = false;
  let waiting: string | undefined;
  let newest = "";
  let movedAt = Date.now();
  let touchedAt = 0;
  let sentAt = 0;
  let pacing: NodeJS.Timeout | undefined;
  let rest: NodeJS.Timeout | undefined;

  function offer(picture: string | undefined): void {
    waiting = picture;
    if (isUnderWay || isStopped || !picture) return;
    const now = performance.now();
    const pause = sentAt + UNTOUCHED_PICTURE_MS - now;
    clearTimeout(pacing);
    if (pause > 0 && now - touchedAt > TOUCHED_MS) {
      pacing = setTimeout(() => offer(waiting), pause);
      return;
    }
    [isUnderWay, waiting, sentAt] = [true, undefined, now];
    send(Buffer.from(picture, "base64"));
  }

  function sharpen(frame: string): void {
    // Sharp pictures would stream at a third of the speed, so only a resting page gets one.
    page.capture().then(
      (sharp) => frame === newest && offer(sharp),
      () => frame === newest && offer(frame),
    );
  }

  const stopListening = session.on("Page.screencastFrame", ({ data, sessionId, metadata }) => {
    page.scale = metadata.pageScaleFactor;
    ignoreFailure(session.send("Page.screencastFrameAck", { sessionId }));
    // While a screenshot is being taken on a dense screen, the page briefly has another size. The pictures of this
    // moment aren't sent.
    if ((isDense && page.shutter.isOpen) || data === newest) return;
    newest = data;
    if (!isDense) return offer(data);
    const isMoving = Date.now() - movedAt < REST_MS;
    movedAt = Date.now();
    clearTimeout(rest);
    // After a single change, such as the blinking of the text cursor, a sharp picture is sent at once. With an ordinary
    // picture, the whole page would look blurred for a moment.
    if (!isMoving) return sharpen(data);
    offer(data);
    rest = setTimeout(sharpen, REST_MS, data);
  });
  ignoreFailure(session.send("Page.startScreencast", { format: "jpeg", quality: 80 }));

  return {
    drawn() {
      isUnderWay = false;
      offer(waiting);
    },
    hurry() {
      touchedAt = performance.now();
      movedAt = Date.now();
    },
    stop() {
      isStopped = true;
      clearTimeout(rest);
      clearTimeout(pacing);
      stopListening();
      ignoreFailure(session.send("Page.stopScreencast"));
    },
  };
}
