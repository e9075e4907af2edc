import { type CSSProperties, useState } from "react";
import { splitLines } from "../codeView/splitLines";
import type { SearchReplacePair } from "../searchReplace/types";
import { placeCard } from "./placeCard";
import { RawFindReplaceViewer } from "./RawFindReplaceViewer";
import styles from "./RawPairDeck.module.css";

/** The SEARCH/REPLACE pairs of an edit as the model wrote them, shown as a deck of cards with one card open. */
export function RawPairDeck({ pairs, filename }: { pairs: readonly SearchReplacePair[]; filename: string }) {
  const [selected, setSelected] = useState(0);
  const lineCounts = pairs
    .flatMap(({ search, replace }) => [search, replace])
    .map((text) => splitLines(text).length);
  return (
    <div className={styles.deck} style={{ "--lines": Math.max(...lineCounts) } as CSSProperties}>
      {pairs.map(({ search, replace }, index) => (
        <RawFindReplaceViewer
          // biome-ignore lint/suspicious/noArrayIndexKey: a pair has no other key
          key={index}
          index={index}
          findReplace={{ find: search, replace }}
          filename={filename}
          {...placeCard(index, pairs.length, Math.min(selected, pairs.length - 1))}
          onClick={() => setSelected(index)}
        />
      ))}
    </div>
  );
}
