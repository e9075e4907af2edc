const GATHER_MS = 100;
/** The most characters that are passed on at once. Vantre's window doesn't show more of a running command. */
const MOST_CHARACTERS = 65_536;

export interface LiveOutput {
  add(text: string): void;
  stop(): void;
}

/** Collects a command's output, and passes the newest part on about ten times a second. */
export function liveOutput(show: (text: string) => void): LiveOutput {
  let gathered = "";
  let timer: NodeJS.Timeout | undefined;
  return {
    add(text) {
      gathered = (gathered + text).slice(-MOST_CHARACTERS);
      timer ??= setTimeout(() => {
        timer = undefined;
        show(gathered);
        gathered = "";
      }, GATHER_MS);
    },
    stop() {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
