import { endsInTime } from "../../async/endsInTime";

/** How long a screenshot waits for earlier screenshots and clicks to finish. On a page that hangs, they never do. */
const LONGEST_WAIT_MS = 1000;

/**
 * Makes sure that nothing is clicked while a screenshot of the page is taken. The browser resizes the page for the
 * screenshot, so the click would land in the wrong place.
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

  /**
   * Waits until no screenshot is being taken, then sends a click or another pointer event. The returned `answer`
   * resolves when the page has dealt with the event.
   */
  async point(send: () => Promise<unknown>): Promise<{ answer: Promise<unknown> }> {
    const sent = this.picture.then(() => ({ answer: send() }));
    this.pointing = sent.then(({ answer }) => answer).catch(() => {});
    return sent;
  }
}
