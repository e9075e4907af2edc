import styles from "./ScrollMarkers.module.css";

/** The position of a change, and whether it adds lines or only removes them. */
export interface ScrollMarker {
  /** px from the top of the changes */
  line: number;
  type: "accepted" | "rejected";
}

interface ScrollMarkersProps {
  markers: readonly ScrollMarker[];
  /** height of all changes, in px */
  totalLines: number;
  onMarkerClick(line: number): void;
}

/** A strip beside a file that marks where its changes are. */
export const ScrollMarkers = ({ markers, totalLines, onMarkerClick }: ScrollMarkersProps) => (
  <div className={styles.track}>
    {markers
      .toSorted((a, b) => a.line - b.line)
      .map(({ line, type }, place) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: two changes can be at the same height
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
