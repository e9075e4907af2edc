import styles from "./ScrollMarkers.module.css";

/** Where a change stands, and whether it adds or only removes lines. */
export interface ScrollMarker {
  /** px from the top of the changes */
  line: number;
  type: "accepted" | "rejected";
}

interface ScrollMarkersProps {
  markers: readonly ScrollMarker[];
  /** height in px of what holds the changes */
  totalLines: number;
  onMarkerClick(line: number): void;
}

/** A strip that shows all changes of a file at once. */
export const ScrollMarkers = ({ markers, totalLines, onMarkerClick }: ScrollMarkersProps) => (
  <div className={styles.track}>
    {markers
      .toSorted((a, b) => a.line - b.line)
      .map(({ line, type }, place) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: two changes may stand at one height
          key={place}
          type="button"
          tabIndex={-1}
          aria-hidden="true"
          className={styles.marker}
          data-type={type}
          style={{ top: `${totalLines ? (line / totalLines) * 100 : 0}%` }}
          onClick={() => onMarkerClick(line)}
        />
      ))}
  </div>
);
