export interface PlaceInText {
  line: number;
  /** the text that a search found there, and its column, counted from 0 */
  match?: { text: string; column: number };
}

/** Places to scroll to when the file is next opened in an editor, by path. */
const pendingPlaces = new Map<string, PlaceInText>();

export const setPendingReveal = (path: string, place: PlaceInText): void =>
  void pendingPlaces.set(path, place);

export function takePendingReveal(path: string): PlaceInText | undefined {
  const place = pendingPlaces.get(path);
  pendingPlaces.delete(path);
  return place;
}
