/** Lines to show when a file is next attached to an editor, by path. */
const pendingLines = new Map<string, number>();

export const setPendingRevealLine = (path: string, line: number): void => void pendingLines.set(path, line);

export function takePendingRevealLine(path: string): number | undefined {
  const line = pendingLines.get(path);
  pendingLines.delete(path);
  return line;
}
