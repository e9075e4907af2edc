/**
 * Lets all waiting tasks run first. A timer would be too slow: repeated timers wait at least 4 ms, and in a
 * hidden window up to a minute.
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
