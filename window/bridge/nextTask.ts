/**
 * Lets everything else in that waits for the thread. Not a timer: one that follows others waits for 4 ms at least,
 * and in a hidden window for up to a minute.
 */
export const nextTask = (): Promise<void> =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
