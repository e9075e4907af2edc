import { endsInTime } from "../../async/endsInTime";

/** How long a screenshot waits for earlier screenshots and clicks. On a hanging page they would never finish. */
const LONGEST_WAIT_MS = 1000;

/**
 * Keeps a page's screenshots and clicks apart. The browser resizes the page for a screenshot, so a click would land in
 * the wrong place.
 */
export class Shutter {
  isOpen = false;
  private picture: Promise<unknown> = Promise.resolve();
  private pointing: Promise<unknown> = Promise.resolve();

  take<Picture>(capture: () => Promise<Picture>): Promise<Picture> {
    const taken = endsInTime(Promise.allSettled([this.picture, this.pointing]), LONGEST_WAIT_MS).then(
      async () => {
        this.isOpen = true;
        try {
          return await capture();
        } finally {
          this.isOpen = false;
        }
      },
    );
    this.picture = endsInTime(taken, 2 * LONGEST_WAIT_MS);
    return taken;
  }

  /** Sends pointer input when no screenshot is being taken. Resolves before the page has answered. */
  async point(send: () => Promise<unknown>): Promise<{ answer: Promise<unknown> }> {
    const sent = this.picture.then(() => ({ answer: send() }));
    this.pointing = sent.then(({ answer }) => answer).catch(() => {});
    return sent;
  }
}
