export interface CardPlace {
  isExpanded: boolean;
  isBefore: boolean;
  zIndex: number;
  /** px */
  widthShortening: number;
  heightShortening: number;
  leftMargin: number;
}

const sum = (count: number, valueAt: (index: number) => number) =>
  Array.from({ length: Math.max(0, count) }, (_, index) => valueAt(index)).reduce((all, one) => all + one, 0);

/**
 * Places one card of a deck. The cards beside the selected one only show an edge, which gets narrower with
 * the distance.
 */
export function placeCard(card: number, count: number, selected: number): CardPlace {
  const step = (index: number) => Math.ceil(35 * 0.75 ** Math.abs(index - selected));
  const distance = Math.abs(selected - card);
  return {
    isExpanded: card === selected,
    isBefore: card < selected,
    zIndex: 100 - 2 * distance,
    widthShortening: sum(count - 1, step),
    heightShortening: sum(distance, (index) => Math.ceil(30 * 0.75 ** index)),
    leftMargin: sum(card, step),
  };
}
