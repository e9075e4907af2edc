/*
 * Shows a rating as five dots, filled up to the rating and coloured by how good it is.
 */
import styles from "./RatingsDisplay.module.css";

interface RatingsDisplayProps {
  /** 1 to 5 */
  rating: number;
  /** "descending" if a high number is bad, as for a price */
  order: "ascending" | "descending";
}

const DOTS = [1, 2, 3, 4, 5];
const TONES = ["Poor", "Fair", "Average", "Good", "Excellent"];

export function RatingsDisplay({ rating, order }: RatingsDisplayProps) {
  // A rating of 4 is "Good" when ascending; descending, 6 - 4 = 2 gives "Fair". Only whole numbers
  // from 1 to 5 find a tone.
  const tone = TONES[(order === "ascending" ? rating : 6 - rating) - 1];
  return (
    <span role="img" aria-label={`${rating}/5`} className={styles.dots}>
      {DOTS.map((dot) => (
        <span
          key={dot}
          className={styles.dot}
          style={dot <= rating ? { background: `var(--vantre-settingsColors-rating${tone})` } : undefined}
        />
      ))}
    </span>
  );
}
