export interface PlaceInText {
  line: number;
  /** what was found there, and the column where it began, counted from 0 */
  match?: { text: string; column: number };
}

/** Places to show when a file is next attached to an editor, by path. */
const pendingPlaces = new Map<string, PlaceInText>();

export const setPendingReveal = (path: string, place: PlaceInText): void =>
  void pendingPlaces.set(path, place);

export function takePendingReveal(path: string): PlaceInText | undefined {
  const place = pendingPlaces.get(path);
  pendingPlaces.delete(path);
  return place;
}
