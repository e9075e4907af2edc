export interface PlaceInText {
  line: number;
  /** the text that a search found there, which can be empty, and its column, counted from 0 */
  match?: { text: string; column: number };
  /** The preview was at this place. An editor that shows it anyway stays as it is. */
  isOfPreview?: boolean;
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
