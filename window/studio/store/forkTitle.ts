const FORK_NUMBER = /\s+fork\s+(\d+)$/i;

const forkBaseTitle = (title: string): string => title.trim().replace(FORK_NUMBER, "");

/** "Plan fork 2": the lowest number that no copy of the same chat has. */
export function makeForkTitle(source: string, titles: string[]): string {
  const base = forkBaseTitle(source);
  const used = titles
    .filter((title) => forkBaseTitle(title).toLowerCase() === base.toLowerCase())
    .map((title) => Number(FORK_NUMBER.exec(title.trim())?.[1]));
  let number = 1;
  while (used.includes(number)) number++;
  return `${base} fork ${number}`.trim();
}
