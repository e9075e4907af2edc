/** Either all results before an ordinal (null: none), or the oldest fraction of them (0.8 unless given). */
export interface EvictionChoice {
  anchorOrdinal?: number | null;
  fraction?: number;
}
